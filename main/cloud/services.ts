import { BUILD, isUnreachableAddress } from '../../shared/build';

const SETTING = {
  media: 'ORBELO_MEDIA_API',
  share: 'ORBELO_SHARE_API',
  social: 'ORBELO_SOCIAL_API',
  sync: 'ORBELO_SYNC_API',
} as const;
export type Service = keyof typeof SETTING;

/** Longer than any answer takes, files apart: whoever asks for those gives a signal of their own. */
const LONGEST_ANSWER_MS = 30_000;

/**
 * Sends a request to one of the maker's services. Fails when no answer comes; a refusal is an answer.
 * Callers have made sure that the edition allows it.
 */
export async function askService(
  service: Service,
  path: string,
  request: RequestInit,
): Promise<Response> {
  const base = process.env[SETTING[service]] || BUILD.services[service];
  if (isUnreachableAddress(base)) throw new Error(`nobody runs the ${service} service yet`);
  return fetch(base.replace(/\/+$/, '') + path, {
    signal: AbortSignal.timeout(LONGEST_ANSWER_MS),
    // The account's token goes to the service itself, and nowhere else.
    redirect: 'error',
    ...request,
  });
}

export function postToService(
  service: Service,
  path: string,
  body: object,
  headers: Record<string, string> = {},
): Promise<Response> {
  return askService(service, path, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify(body),
  });
}
