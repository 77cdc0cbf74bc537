import { emitEvent, registerHandler } from '../../core/ipc';
import {
  cancelModelDownload,
  downloadModel,
  onModelDownloadProgress,
} from '../../recording/transcription/modelDownload';
import { deleteModel, listInstalledModels } from '../../recording/transcription/modelFiles';
import {
  deleteWhisperkitModel,
  downloadWhisperkitModel,
  isWhisperkitInstalled,
  listInstalledWhisperkitModels,
  whisperkitBinaryPath,
} from '../../recording/transcription/whisperkitModels';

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
  registerHandler('whisperkit:status', async () => ({
    installed: isWhisperkitInstalled(),
    binaryPath: whisperkitBinaryPath(),
    models: await listInstalledWhisperkitModels(),
  }));
  registerHandler('whisperkit:downloadModel', async ({ id }) => {
    await downloadWhisperkitModel(id, (bytesDone) =>
      emitEvent('whisperkit:modelDownloadProgress', { modelId: id, bytesDone }),
    );
    return {};
  });
  registerHandler('whisperkit:deleteModel', async ({ id }) => {
    await deleteWhisperkitModel(id);
    return {};
  });
}
