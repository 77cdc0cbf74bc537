import type { Agent, fetch } from 'undici';
import { type FailureCode, failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';

export type Answer = Awaited<ReturnType<typeof fetch>>;

/** A model may think for minutes before its first word, so only the caller's own limit counts. */
let patient: Agent | undefined;

export async function postJson(
  url: string,
  body: unknown,
  { headers, signal }: { headers?: Record<string, string>; signal?: AbortSignal } = {},
): Promise<Answer> {
  if (!/^https?:/i.test(url) || !URL.canParse(url)) {
    throw failure('llm-wrong-address', `${url} doesn't begin with http:// or https://`);
  }
  const { Agent, fetch } = await import('undici'); // takes long to load, which the start can't wait for
  patient ??= new Agent({ headersTimeout: 0, bodyTimeout: 0 });
  let answer: Answer;
  try {
    answer = await fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...headers },
      body: JSON.stringify(body),
      dispatcher: patient,
      redirect: 'manual',
      signal,
    });
  } catch (error) {
    throw failure('llm-unreachable', causeOf(error));
  }
  if (answer.status < 300 || answer.status >= 400) return answer;
  // What was said in a meeting goes to the host that the user has named, and to no other.
  await answer.body?.cancel();
  const { host } = new URL(url);
  throw failure('llm-wrong-address', `${host} sends on to ${answer.headers.get('location')}`);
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

/**
 * Posts a request, and again without what the server can't take. `refused` keeps in mind what that was,
 * so that the next request goes without it at once. `adapt` answers null when nothing would help.
 */
export async function postAdapted<B extends object>(
  name: string,
  url: string,
  body: B,
  {
    refused,
    adapt,
    ...options
  }: Parameters<typeof postJson>[2] & {
    refused: Set<keyof B>;
    adapt: (body: B, status: number, reason: string) => B | null;
  },
): Promise<Answer> {
  const keys = Object.keys(body) as (keyof B)[];
  let sent: B = { ...body };
  for (const key of refused) delete sent[key];
  for (;;) {
    const answer = await postJson(url, sent, options);
    if (answer.ok) {
      for (const key of keys) {
        if (body[key] !== undefined && sent[key] === undefined) refused.add(key);
      }
      return answer;
    }
    const text = await textOf(answer).catch(() => '');
    const reason = reasonIn(text);
    const adapted = adapt(sent, answer.status, reason);
    if (adapted) {
      sent = adapted;
      continue;
    }
    // A model server that lacks the model says so in JSON.
    if (answer.status === 404 && !parseObject(text)) throw notAChat(url, text);
    throw refusal(answer.status, `${name} ${answer.status}: ${reason}`);
  }
}

/** Servers say in many ways that they can't hold a model to a form; what is sure to mean something else isn't here. */
export function isSchemaRefusal(status: number): boolean {
  return [400, 404, 422, 500, 501].includes(status);
}

export function notAChat(url: string, body: string): Error {
  const { host } = new URL(url);
  return failure('llm-wrong-address', `${host} answered: ${reasonIn(body)}`);
}

/** Far more than a model's answer takes, whatever stands around it. */
const LONGEST_BODY = 4_000_000;

export async function textOf({ body }: Answer): Promise<string> {
  let text = '';
  for await (const part of partsOf(body)) {
    text += part;
    if (text.length > LONGEST_BODY) throw failure('llm-failed', 'the answer did not end');
  }
  return text;
}

/** What a server says has gone wrong, short enough to be read. */
export function reasonIn(body: string): string {
  const { error, message, detail } = parseObject(body) ?? {};
  const inner =
    typeof error === 'object' && error ? (error as Record<string, unknown>).message : error;
  const reason = [inner, message, detail].find((one) => typeof one === 'string' && one);
  return String(reason ?? body.trim()).slice(0, 500) || '<no body>';
}

/**
 * The lines of a body as they arrive. The last one without its end may be half a line, and counts only
 * when it is all there is or says what went wrong.
 */
export async function* linesOf({ body }: Answer): AsyncGenerator<string> {
  let rest = '';
  let isFirst = true;
  for await (const part of partsOf(body)) {
    const lines = (rest + part).split('\n');
    rest = lines.pop()!;
    if (rest.length > LONGEST_BODY) throw failure('llm-failed', 'the answer did not end');
    for (const line of lines) yield line;
    isFirst &&= lines.length === 0;
  }
  if (isFirst || parseObject(rest)?.error) yield rest;
}

export function parseObject(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : null;
  } catch {
    return null;
  }
}

async function* partsOf(body: Answer['body']): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  try {
    for await (const bytes of body ?? []) yield decoder.decode(bytes, { stream: true });
  } catch (error) {
    // Half an answer has been shown already, so this one isn't asked for again.
    throw failure('llm-failed', causeOf(error));
  }
}

/** "fetch failed" alone says nothing: the reason stands in its cause. */
function causeOf(error: unknown): string {
  if (!(error instanceof Error) || !(error.cause instanceof Error)) return messageOf(error);
  const { message, code } = error.cause as NodeJS.ErrnoException;
  return `${error.message}: ${message || code}`;
}
