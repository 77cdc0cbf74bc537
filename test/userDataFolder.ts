import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';

// Every test file gets a user data folder of its own, so that stores can be used as they are.
const folder = mkdtempSync(join(tmpdir(), 'orbelo-test-'));
process.env.ORBELO_USER_DATA = folder;
afterAll(() => rmSync(folder, { recursive: true, force: true }));
