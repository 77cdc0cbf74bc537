import {
  CUDA_PACK_APPROX_BYTES,
  cancelCudaPackDownload,
  cudaPackState,
  downloadCudaPack,
  onCudaPackProgress,
} from '../../ai/cudaPack';
import { emitEvent, registerHandler } from '../../core/ipc';

let forwardsProgress = false;

export function registerOllamaCudaHandlers(): void {
  if (!forwardsProgress) {
    onCudaPackProgress((progress) => emitEvent('ollamaCuda:downloadProgress', progress));
    forwardsProgress = true;
  }
  registerHandler('ollamaCuda:status', () => ({
    state: cudaPackState(),
    approxBytes: CUDA_PACK_APPROX_BYTES,
  }));
  registerHandler('ollamaCuda:download', async () => {
    await downloadCudaPack();
    return {};
  });
  registerHandler('ollamaCuda:cancelDownload', () => {
    cancelCudaPackDownload();
    return {};
  });
}
