import { createHash, randomBytes } from 'node:crypto';
import { type CloudPart, type CloudReply, type CloudRequest, refusal } from './protocol';

interface Share {
  shareId: string;
  secret: string;
  owner: string;
  /** What the sender said of it: title, bytes, sha256, recipients and so on. */
  // biome-ignore lint/suspicious/noExplicitAny: whatever a program sends
  said: any;
  createdAt: string;
  expiresAt: string;
  revoked: boolean;
  downloads: number;
  file?: Buffer;
}

/** Lessons for classmates, who get a link by e-mail. */
export class Sharing implements CloudPart {
  maxBytes = 50 * 1024 ** 2;
  /** What lies in the recipients' mailboxes. */
  mails: { to: string; title: string; link: string }[] = [];
  readonly shares = new Map<string, Share>();

  answer(request: CloudRequest): CloudReply | undefined {
    const { method, path, user, data } = request;
    const [, id = '', what] = /^\/v1\/share\/([^/]+)(?:\/(meta|blob))?$/.exec(path) ?? [];
    if (!id) return undefined;
    if (method === 'GET') return this.#fetch(id, what, request.query.get('k'));
    if (!user) return refusal(401, 'invalid_token');
    if (method === 'PUT') return this.#upload(id, request);
    const own = [...this.shares.values()].filter(({ owner }) => owner === user);
    switch (id) {
      case 'create':
        return this.#create(user, data);
      case 'list':
        return { json: { ok: true, shares: own.map(listed) } };
      case 'revoke': {
        const share = own.find(({ shareId }) => shareId === data.shareId);
        if (!share) return refusal(404, 'not_found');
        share.revoked = true;
        return {};
      }
      default:
        return undefined;
    }
  }

  #create(owner: string, said: Share['said']): CloudReply {
    if (!said.recipients.every((to: string) => /^\S+@\S+$/.test(to))) {
      return refusal(400, 'invalid_email');
    }
    const shareId = randomBytes(16).toString('base64url');
    const secret = randomBytes(24).toString('base64url');
    const expiresInDays = said.expiresInDays ?? 30;
    const createdAt = new Date().toISOString();
    const expiresAt = new Date(Date.now() + expiresInDays * 86_400_000).toISOString();
    const share = { shareId, secret, owner, said, createdAt, expiresAt };
    this.shares.set(shareId, { ...share, revoked: false, downloads: 0 });
    const link = linkTo(share);
    const { maxBytes } = this;
    const recipients = said.recipients.length;
    return {
      json: { ok: true, shareId, secret, link, expiresAt, expiresInDays, maxBytes, recipients },
    };
  }

  #upload(shareId: string, { headers, body, user }: CloudRequest): CloudReply {
    const share = this.shares.get(shareId);
    if (!share || share.owner !== user) return refusal(404, 'not_found');
    if (headers['x-share-secret'] !== share.secret) return refusal(403, 'bad_secret');
    if (body.length > this.maxBytes) return refusal(413, 'too_large', { limit: this.maxBytes });
    const sha256 = createHash('sha256').update(body).digest('hex');
    if (sha256 !== share.said.sha256) return refusal(400, 'bad_request', { reason: 'bad_hash' });
    share.file = body;
    for (const to of share.said.recipients) {
      this.mails.push({ to, title: share.said.title, link: linkTo(share) });
    }
    return { json: { ok: true, bytes: body.length } };
  }

  #fetch(shareId: string, what: string | undefined, secret: string | null): CloudReply {
    const share = this.shares.get(shareId);
    if (!share) return refusal(404, 'not_found');
    if (secret !== share.secret) return refusal(403, 'bad_secret');
    if (share.revoked) return refusal(410, 'revoked');
    if (Date.parse(share.expiresAt) <= Date.now()) return refusal(410, 'expired');
    if (!share.file) return refusal(409, 'not_uploaded');
    if (what === 'blob') {
      share.downloads++;
      return { file: share.file };
    }
    const { title, language, message, bytes, sha256, includesAudio, senderName } = share.said;
    const { createdAt, expiresAt } = share;
    const sender = `${share.owner}@example.org`;
    return {
      json: {
        ...{ ok: true, title, language, message, bytes, sha256, includesAudio },
        ...{ sender, senderName, createdAt, expiresAt },
      },
    };
  }
}

function linkTo({ shareId, secret }: Pick<Share, 'shareId' | 'secret'>): string {
  return `brivana://import?s=${shareId}&k=${secret}`;
}

function listed({ shareId, said, createdAt, expiresAt, revoked, downloads, file }: Share) {
  const recipients = said.recipients.map((email: string) => ({
    email,
    sentAt: file ? createdAt : null,
    openedAt: null,
    error: null,
  }));
  const { title, bytes } = said;
  return { shareId, title, bytes, createdAt, expiresAt, revoked, downloads, recipients };
}
