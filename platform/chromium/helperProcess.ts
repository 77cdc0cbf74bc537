import { fork } from 'node:child_process';
import type { HelperProcess } from '../index';

/** Runs before the helper's own script: its channel closes with the main process, however that ended. */
const END_WITH_PARENT = 'process.on("disconnect", () => process.exit())';

export function startHelperProcess(scriptPath: string, serviceName: string): HelperProcess {
  const child = fork(scriptPath, [], {
    execArgv: [
      '--enable-source-maps',
      `--title=${serviceName}`,
      '--import',
      `data:text/javascript,${encodeURIComponent(END_WITH_PARENT)}`,
    ],
  });
  child.on('error', (error) => process.stderr.write(`[${serviceName}] ${error.message}\n`));
  return {
    postMessage(message) {
      if (child.connected) child.send(message as object, () => {}); // its end is told by 'exit'
    },
    kill: () => void child.kill(),
    on(event: 'message' | 'exit', listener: (value: never) => void) {
      child.on(event, listener as (value: unknown) => void);
    },
  };
}
