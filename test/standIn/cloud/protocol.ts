import type { IncomingHttpHeaders } from 'node:http';

export interface CloudRequest {
  method: string;
  /** Without its query: "/v1/sync/push". */
  path: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  /** Who asks, by the token in the header or in the body. */
  user: string | undefined;
  body: Buffer;
  /** The body where it is a JSON object. */
  // biome-ignore lint/suspicious/noExplicitAny: whatever a program sends
  data: any;
}

export interface CloudReply {
  status?: number;
  json?: object;
  file?: Buffer;
}

/** Answers the requests that are its own. */
export interface CloudPart {
  answer(request: CloudRequest): CloudReply | undefined;
}

export function refusal(status: number, error: string, detail: object = {}): CloudReply {
  return { status, json: { ok: false, error, ...detail } };
}

export function tokenOf(user: string): string {
  return `token-of-${user}`;
}
