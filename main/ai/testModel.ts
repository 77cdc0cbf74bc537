import { join } from 'node:path';
import { build } from 'vite';
import { vi } from 'vitest';
import { platform } from '../../platform';
import { buildConstants } from '../../scripts/buildConstants';
import { type ModelServer, startModelServer } from '../../test/standIn/modelServer';
import { patchSettings } from '../core/settings';
import { userDataFile } from '../store/foundations';
import { pushLlmConfigToWorker } from './llmConfig';
import { aiWorker } from './worker';

/** For tests: the real AI worker, on the stand-in model server. */
export async function startTestModel(): Promise<ModelServer> {
  await buildWorker();
  const server = await startModelServer();
  await patchSettings({ llm: { provider: 'ollama', ollamaUrl: server.url, ollamaModel: 'gemma' } });
  await pushLlmConfigToWorker();
  return {
    ...server,
    async stop() {
      aiWorker.stop();
      await server.stop();
    },
  };
}

/** For tests: builds the worker from its sources, so that no old build is tested. */
export async function buildWorker(): Promise<void> {
  const outDir = userDataFile('worker');
  await build({
    configFile: false,
    logLevel: 'error',
    define: buildConstants(),
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir,
      target: 'node20',
      rollupOptions: {
        input: join(platform.app.appPath(), 'main/worker-ai/index.ts'),
        output: { entryFileNames: 'worker-ai.mjs' },
      },
    },
  });
  const start = platform.startHelperProcess;
  vi.spyOn(platform, 'startHelperProcess').mockImplementation((_, name) =>
    start(join(outDir, 'worker-ai.mjs'), name),
  );
}
