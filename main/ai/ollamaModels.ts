import type { ChannelReply } from '../../shared/contracts';
import type { EventPayload } from '../../shared/events';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { emitEvent } from '../core/ipc';
import { linesOf, parseObject, postJson, refusal } from '../worker-ai/http';
import { ensureOllamaRunning } from './ollamaServer';

const LIST_TIMEOUT_MS = 2500;

export async function listOllamaModels(
  url?: string,
): Promise<ChannelReply<'llm:ollamaListModels'>> {
  try {
    const baseUrl = await serverAddress(url);
    const signal = AbortSignal.timeout(LIST_TIMEOUT_MS);
    const answer = await fetch(`${baseUrl}/api/tags`, { signal });
    if (!answer.ok) throw refusal(answer.status, `HTTP ${answer.status}`);
    const { models = [] } = (await answer.json()) as {
      models?: { name: string; size?: unknown }[];
    };
    return {
      reachable: true,
      models: models.map(({ name, size }) => ({
        name,
        ...(typeof size === 'number' && { sizeBytes: size }),
      })),
    };
  } catch (error) {
    return { reachable: false, models: [], error: messageOf(error) };
  }
}

/** Has the server download a model, and tells the windows how far it is. */
export async function pullOllamaModel(
  name: string,
  url?: string,
): Promise<ChannelReply<'llm:ollamaPull'>> {
  const report = (progress: Omit<EventPayload<'llm:ollamaPullProgress'>, 'name'>) =>
    emitEvent('llm:ollamaPullProgress', { name, ...progress });
  const failed = (error: string, status = 'error') => {
    report({ status, finished: { ok: false, error } });
    return { ok: false, error };
  };
  try {
    const answer = await postJson(`${await serverAddress(url)}/api/pull`, { name, stream: true });
    if (!answer.ok) return failed(`HTTP ${answer.status}`);
    let isDownload = false;
    for await (const text of linesOf(answer)) {
      const line = parseObject(text);
      if (!line) continue;
      isDownload = true;
      const status = typeof line.status === 'string' ? line.status : undefined;
      if (line.error) return failed(String(line.error), status);
      report({
        status: status ?? '',
        ...(typeof line.completed === 'number' && { bytesDone: line.completed }),
        ...(typeof line.total === 'number' && { bytesTotal: line.total }),
      });
    }
    if (!isDownload) throw failure('llm-wrong-address', 'the answer is no download');
    report({ status: 'success', finished: { ok: true } });
    return { ok: true };
  } catch (error) {
    return failed(messageOf(error));
  }
}

async function serverAddress(url?: string): Promise<string> {
  const { reachable, baseUrl, error } = await ensureOllamaRunning(url);
  if (!reachable) throw new Error(error);
  return baseUrl;
}
