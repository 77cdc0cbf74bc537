import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { Leagues } from './leagues';
import { Media } from './media';
import { type CloudReply, type CloudRequest, refusal, tokenOf } from './protocol';
import { Sharing } from './sharing';
import { Sync } from './sync';

/**
 * Stands in for all the maker's services at one address. It keeps what it is sent, so that programs
 * with folders of their own share, sync and race against each other.
 */
export class CloudService {
  url = '';
  /** All requests so far, such as "POST /v1/sync/push". */
  requests: string[] = [];
  /** Looks at each request first. What it answers goes out instead; "broken" ends the connection. */
  trouble: (request: CloudRequest) => CloudReply | 'broken' | undefined = () => undefined;

  readonly sync = new Sync();
  readonly media = new Media();
  readonly leagues = new Leagues();
  readonly sharing = new Sharing();

  readonly #server = createServer((request, response) => void this.#serve(request, response));

  async start(): Promise<this> {
    await new Promise<void>((resolve) => this.#server.listen(0, '127.0.0.1', resolve));
    this.url = `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
    return this;
  }

  stop(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  /** The environment of a program that uses these services; signed in when a user is given. */
  environment(user?: string): Record<string, string> {
    return {
      ORBELO_SHARE_API: this.url,
      ORBELO_MEDIA_API: this.url,
      ORBELO_SOCIAL_API: this.url,
      ORBELO_SYNC_API: this.url,
      ORBELO_ACCOUNT_TOKEN: user ? tokenOf(user) : '',
    };
  }

  async #serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(incoming.url!, this.url);
    const body = await buffer(incoming).catch(() => null);
    if (!body) return; // the program has hung up
    const data = jsonIn(body);
    const { authorization } = incoming.headers;
    const request: CloudRequest = {
      method: incoming.method!,
      path: pathname,
      query: searchParams,
      headers: incoming.headers,
      user: userOf(authorization ? authorization.replace(/^Bearer /, '') : data.token),
      body,
      data,
    };
    this.requests.push(`${request.method} ${pathname}`);
    const trouble = this.trouble(request);
    if (trouble === 'broken') return void incoming.socket.destroy();
    const reply = trouble ?? this.#answer(request);
    response.statusCode = reply.status ?? 200;
    if (reply.file) return void response.end(reply.file);
    response.setHeader('content-type', 'application/json');
    response.end(JSON.stringify(reply.json ?? { ok: true }));
  }

  #answer(request: CloudRequest): CloudReply {
    for (const part of [this.sync, this.media, this.leagues, this.sharing]) {
      const reply = part.answer(request);
      if (reply) return reply;
    }
    return refusal(404, 'not_found');
  }
}

export function startCloudService(): Promise<CloudService> {
  return new CloudService().start();
}

function userOf(token: unknown): string | undefined {
  return /^token-of-(\w+)$/.exec(String(token))?.[1];
}

function jsonIn(body: Buffer): CloudRequest['data'] {
  if (body[0] !== 0x7b) return {};
  try {
    return JSON.parse(body.toString('utf8'));
  } catch {
    return {};
  }
}
