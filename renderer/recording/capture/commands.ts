import { handleExtractVideo } from './importedVideo';
import { pauseRecorder, resumeRecorder } from './recorder';
import { endRun, getRun, startRun, switchSource } from './run';
import type { CaptureCommand } from './types';

/** Never waits for the work it starts: a stop must get through while a stream is being opened. */
export function handleCommand(command: CaptureCommand): void {
  const run = getRun();
  switch (command.kind) {
    case 'start':
      void startRun(command);
      return;
    case 'setSource':
      if (run) void switchSource(run, command);
      return;
    case 'pause':
      if (run) pauseRecorder(run);
      return;
    case 'resume':
      if (run) resumeRecorder(run);
      return;
    case 'stop':
      endRun();
      return;
    case 'extractVideo':
      void handleExtractVideo(command);
      return;
  }
}
