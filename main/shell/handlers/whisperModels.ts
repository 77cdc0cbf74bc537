import { helperPath } from '../../core/helperPrograms';
import { emitEvent, registerHandler } from '../../core/ipc';
import {
  cancelModelDownload,
  downloadModel,
  onModelDownloadProgress,
} from '../../recording/transcription/modelDownload';
import { deleteModel, listInstalledModels } from '../../recording/transcription/modelFiles';

let forwardsProgress = false;

export function registerWhisperModelHandlers(): void {
  if (!forwardsProgress) {
    onModelDownloadProgress((progress) => emitEvent('whisper:modelDownloadProgress', progress));
    forwardsProgress = true;
  }
  registerHandler('whisper:listInstalledModels', async () => ({
    models: (await listInstalledModels()).map(({ id, bytes }) => ({ id, bytes })),
  }));
  registerHandler('whisper:downloadModel', async ({ id }) => {
    await downloadModel(id);
    const model = (await listInstalledModels()).find((one) => one.id === id);
    return { id, bytes: model?.bytes ?? 0 };
  });
  registerHandler('whisper:deleteModel', async ({ id }) => {
    await deleteModel(id);
    return {};
  });
  registerHandler('whisper:cancelDownload', ({ id }) => {
    cancelModelDownload(id);
    return {};
  });
  // The macOS engine has no runner yet, so it counts as missing wherever its program may lie.
  registerHandler('whisperkit:status', () => ({
    installed: false,
    binaryPath: helperPath('whisperkit-cli') ?? '',
    models: [],
  }));
}
