import type { Agent, fetch } from 'undici';
import { type FailureCode, failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';

type Answer = Awaited<ReturnType<typeof fetch>>;

/** A model may think for minutes before its first word, so only the caller's own limit counts. */
let patient: Agent | undefined;

export async function postJson(
  url: string,
  body: unknown,
  headers: Record<string, string> = {},
): Promise<Answer> {
  const { Agent, fetch } = await import('undici'); // takes long to load, which the start can't wait for
  patient ??= new Agent({ headersTimeout: 0, bodyTimeout: 0 });
  try {
    return await fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...headers },
      body: JSON.stringify(body),
      dispatcher: patient,
    });
  } catch (error) {
    throw failure('llm-unreachable', reasonOf(error));
  }
}

/** The objects of a body that holds one on each line, as they arrive. Other lines are skipped. */
export async function* jsonLines(
  body: AsyncIterable<Uint8Array>,
): AsyncGenerator<Record<string, unknown>> {
  const decoder = new TextDecoder();
  let rest = '';
  try {
    for await (const bytes of body) {
      const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n');
      rest = lines.pop()!;
      for (const line of lines) {
        const value = parseObject(line);
        if (value) yield value;
      }
    }
  } catch (error) {
    // Half an answer has been shown already, so this one isn't asked for again.
    throw failure('llm-failed', reasonOf(error));
  }
  // A line without its end counts only for what went wrong.
  const last = parseObject(rest);
  if (last?.error) yield last;
}

function parseObject(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : null;
  } catch {
    return null;
  }
}

/** "fetch failed" alone says nothing: the reason stands in its cause. */
function reasonOf(error: unknown): string {
  if (!(error instanceof Error) || !(error.cause instanceof Error)) return messageOf(error);
  const { message, code } = error.cause as NodeJS.ErrnoException;
  return `${error.message}: ${message || code}`;
}

const REFUSALS: Record<number, FailureCode> = {
  401: 'llm-refused',
  403: 'llm-refused',
  404: 'llm-model-missing',
  429: 'llm-busy',
  502: 'llm-unreachable',
  503: 'llm-unreachable',
  504: 'llm-unreachable',
};

/** What an answer that is no success means. */
export function refusal(status: number, words: string): Error {
  return failure(REFUSALS[status] ?? 'llm-failed', words);
}
