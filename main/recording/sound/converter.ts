import { rm } from 'node:fs/promises';
import { failure } from '../../../shared/failures';
import { helperInstalled, runHelper } from '../../core/helperPrograms';
import { isPlainWav, toCanonicalWav } from './wav';

const LONGEST_MS = 30 * 60_000;

/** Writes a file's sound as every recorded WAV file is: 16 kHz, one channel, 16 bits. */
export async function convertToWav(source: string, dest: string): Promise<void> {
  if (await isPlainWav(source)) return toCanonicalWav(source, dest);
  if (!helperInstalled('afconvert')) {
    const install = process.platform === 'linux' ? ': install ffmpeg' : '';
    throw failure('converter-missing', `no audio converter on this computer${install}`);
  }
  const converted = `${dest}.tmp`;
  try {
    const args = [source, converted, '-d', 'LEI16@16000', '-f', 'WAVE', '-c', '1'];
    const { code, signal, stderr } = await runHelper('afconvert', args, { timeoutMs: LONGEST_MS });
    if (code !== 0) {
      const said = stderr.trim() || `exit code ${code ?? signal}`;
      const reason = /No space left/i.test(said) ? 'ENOSPC' : 'media-unreadable';
      throw failure(reason, `afconvert failed: ${said}`);
    }
    // Converters put chunks of their own before the samples.
    await toCanonicalWav(converted, dest);
  } finally {
    await rm(converted, { force: true });
  }
}
