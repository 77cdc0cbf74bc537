import { afterAll, beforeAll, beforeEach, vi } from 'vitest';
import { CloudService } from '../../test/standIn/cloud/service';

/** For tests: services that answer while a file's tests run, each of which begins signed in as Ada. */
export function cloudForTests(): CloudService {
  const service = new CloudService();
  beforeAll(async () => {
    await service.start();
    return () => service.stop();
  });
  beforeEach(() => {
    signIn(service, 'ada');
    service.trouble = () => undefined;
  });
  afterAll(() => vi.unstubAllEnvs());
  return service;
}

/** Without a user: signs out. */
export function signIn(service: CloudService, user?: string): void {
  for (const [name, value] of Object.entries(service.environment(user))) vi.stubEnv(name, value);
}
