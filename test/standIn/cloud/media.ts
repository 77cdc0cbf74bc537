import { type CloudPart, type CloudReply, type CloudRequest, refusal } from './protocol';

/** Sound of lectures, for the phone, and what the phone has recorded. */
export class Media implements CloudPart {
  quotaBytes = 100 * 1024 ** 2;
  /** Of all users, by "<user>/<session id>/<kind>". */
  readonly blobs = new Map<string, Buffer>();

  answer({ method, path, user, body, data }: CloudRequest): CloudReply | undefined {
    if (!path.startsWith('/v1/media/')) return undefined;
    if (!user) return refusal(401, 'invalid_token');
    if (path === '/v1/media/usage') return { json: this.#usage(user) };
    if (path === '/v1/media/remove') {
      const isKnown = this.blobs.delete(`${user}/${data.sessionId}/${data.kind}`);
      return isKnown ? {} : refusal(404, 'not_found');
    }
    const key = `${user}/${path.slice('/v1/media/blob/'.length)}`;
    if (method === 'PUT') {
      const others = this.#usage(user).usedBytes - (this.blobs.get(key)?.length ?? 0);
      if (others + body.length > this.quotaBytes) return refusal(413, 'quota_exceeded');
      this.blobs.set(key, body);
      return {};
    }
    const file = this.blobs.get(key);
    return file ? { file } : refusal(404, 'not_found');
  }

  #usage(user: string) {
    const packs = [...this.blobs]
      .filter(([key]) => key.startsWith(`${user}/`))
      .map(([key, { length }]) => {
        const [, sessionId, kind] = key.split('/');
        return { sessionId, kind, bytes: length };
      });
    const usedBytes = packs.reduce((sum, { bytes }) => sum + bytes, 0);
    return { ok: true, usedBytes, quotaBytes: this.quotaBytes, packs };
  }
}
