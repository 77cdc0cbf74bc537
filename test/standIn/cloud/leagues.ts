import { isoWeekKey } from '../../../shared/gamification';
import { type CloudPart, type CloudReply, type CloudRequest, refusal } from './protocol';

interface Racer {
  displayName: string;
  xp: number;
  streak: number;
}

/** Friends who race for the week's XP. */
export class Leagues implements CloudPart {
  /** Every report of a week's XP, in the order they came. */
  reports: { user: string; xp: number; streak: number }[] = [];
  readonly #racers = new Map<string, Racer>();
  readonly #leagues = new Map<string, { name: string; members: Set<string> }>();

  /** Answers the code that friends join with. */
  create(user: string, name: string, displayName = user): string {
    const code = `RACE${this.#leagues.size + 10}`;
    this.#leagues.set(code, { name, members: new Set([user]) });
    this.#change(user, { displayName });
    return code;
  }

  answer({ path, user, data }: CloudRequest): CloudReply | undefined {
    if (!path.startsWith('/v1/social/')) return undefined;
    if (!user) return refusal(401, 'invalid_token');
    if (path === '/v1/social/push') {
      const { xp, streak } = data;
      this.reports.push({ user, xp, streak });
      this.#change(user, {
        xp,
        streak,
        ...(data.displayName && { displayName: data.displayName }),
      });
      return {};
    }
    if (path === '/v1/social/create') {
      const code = this.create(user, data.name, data.displayName);
      return { json: { ok: true, code, name: data.name } };
    }
    const { code } = data;
    const league = this.#leagues.get(code);
    if (!league) return refusal(404, 'not_found');
    const { name, members } = league;
    if (path === '/v1/social/join') {
      members.add(user);
      this.#change(user, { displayName: data.displayName });
      return { json: { ok: true, code, name } };
    }
    if (path === '/v1/social/leave') {
      members.delete(user);
      return {};
    }
    const entries = [...members]
      .map((member) => ({ ...this.#racers.get(member)!, isMe: member === user }))
      .sort((a, b) => b.xp - a.xp);
    return { json: { ok: true, code, name, week: isoWeekKey(), entries } };
  }

  #change(user: string, news: Partial<Racer>): void {
    const racer = this.#racers.get(user) ?? { displayName: user, xp: 0, streak: 0 };
    this.#racers.set(user, { ...racer, ...news });
  }
}
