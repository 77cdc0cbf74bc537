import { z } from 'zod';
import type { ChannelReply } from '../../shared/contracts';
import { can } from '../../shared/editions';
import { localDayKey, streakView } from '../../shared/gamification';
import { LeagueEntry, type LeagueRanking, LeagueRef, type SocialState } from '../../shared/records';
import { accountToken } from '../core/accountToken';
import { changeJson, cut, readJson, userDataFile } from '../store/foundations';
import { getProfile } from '../study/gamification';
import { jsonOf, postToService } from './services';

// Friends who share a league's code race for the week's XP. The service learns the user's name for the
// race, the XP and the streak, and nothing else.

const REPORT_AFTER_MS = 10_000;
const LONGEST_NAME = 32;

type Refused = { ok: false; error: string };
type Answer = Refused | { ok: true; [field: string]: unknown };

// ---- The user's leagues

export async function getSocialState(): Promise<SocialState> {
  if (!can('social')) return { optedIn: false, displayName: null, leagues: [] };
  const { displayName, leagues } = await readStore();
  return { optedIn: leagues.length > 0, displayName, leagues };
}

/** How the user is called by others, once they have said so. */
export async function getDisplayName(): Promise<string | null> {
  return (await readStore()).displayName;
}

export async function setDisplayName(displayName: string): Promise<void> {
  await storeDisplayName(displayName);
  void pushWeeklyXpNow();
}

export async function createLeague(
  name: string,
  displayName: string,
): Promise<ChannelReply<'social:create'>> {
  return enter('create', { name, displayName });
}

export async function joinLeague(
  code: string,
  displayName: string,
): Promise<ChannelReply<'social:join'>> {
  const joined = await enter('join', { code, displayName });
  if (!joined.ok) return joined;
  const answer = await getLeague(code);
  if (answer.ok) return answer;
  return { ok: true, ranking: { code: joined.code, name: joined.name, week: '', entries: [] } };
}

export async function getLeague(code: string): Promise<ChannelReply<'social:league'>> {
  const answer = await ask('league', { code });
  if (!answer.ok) return answer;
  const { entries } = answer;
  // One odd row is no reason to show nobody.
  const rows = Array.isArray(entries) ? entries.map((entry) => LeagueEntry.safeParse(entry)) : [];
  const ranking: LeagueRanking = {
    code: String(answer.code ?? ''),
    name: String(answer.name ?? ''),
    week: String(answer.week ?? ''),
    entries: rows.flatMap(({ data }) => data ?? []),
  };
  return { ok: true, ranking };
}

/** Is left here also when the service can't be told, which nobody waits for. */
export async function leaveLeague(code: string): Promise<void> {
  await changeStore((store) => ({
    ...store,
    leagues: store.leagues.filter((league) => league.code !== code),
  }));
  void ask('leave', { code });
}

async function enter(
  action: 'create' | 'join',
  request: { displayName: string; name?: string; code?: string },
): Promise<Refused | ({ ok: true } & LeagueRef)> {
  const answer = await ask(action, request);
  if (!answer.ok) return answer;
  const { data: league } = LeagueRef.safeParse(answer);
  if (!league) return refused('network');
  await storeDisplayName(request.displayName);
  await changeStore((store) => ({
    ...store,
    leagues: [...store.leagues.filter(({ code }) => code !== league.code), league],
  }));
  // Else the user would find themselves in the ranking without what they have earned.
  await pushWeeklyXpNow();
  return { ok: true, ...league };
}

// ---- The week's XP

let isReportDue = false;

/** After something was earned: a burst is reported once. */
export function scheduleLeagueReport(): void {
  if (!can('social') || isReportDue) return;
  isReportDue = true;
  setTimeout(() => {
    isReportDue = false;
    void pushWeeklyXpNow();
  }, REPORT_AFTER_MS).unref();
}

/** Only for who takes part in a league. Never fails. */
export async function pushWeeklyXpNow(): Promise<void> {
  try {
    const { optedIn, displayName } = await getSocialState();
    if (!optedIn) return;
    const { weekStats, streak } = await getProfile();
    await ask('push', {
      xp: weekStats.xpEarned,
      streak: streakView(streak, localDayKey()).displayCurrent,
      ...(displayName && { displayName }),
    });
  } catch (error) {
    console.warn(`[leagues] the week's XP could not be reported: ${error}`);
  }
}

// ---- The service

async function ask(action: string, request: object): Promise<Answer> {
  if (!can('social')) return refused('unsupported');
  const token = await accountToken();
  if (!token) return refused('no_identity');
  try {
    const answer = await jsonOf(
      await postToService('social', `/v1/social/${action}`, { token, ...request }),
    );
    return answer.ok === true
      ? { ...answer, ok: true }
      : refused(String(answer.error || 'network'));
  } catch {
    return refused('network');
  }
}

function refused(error: string): Refused {
  return { ok: false, error };
}

// ---- social.json

const SocialStore = z.object({
  displayName: z.string().nullable(),
  leagues: z.array(LeagueRef),
});
type SocialStore = z.infer<typeof SocialStore>;

export const SOCIAL_FILENAME = 'social.json';

/** A blank name keeps the one there is. */
async function storeDisplayName(displayName: string): Promise<void> {
  const name = cut(displayName.trim(), LONGEST_NAME);
  if (name) await changeStore((store) => ({ ...store, displayName: name }));
}

async function readStore(): Promise<SocialStore> {
  const read = await readJson(userDataFile(SOCIAL_FILENAME), SocialStore).catch(() => null);
  return read?.state === 'ok' ? read.value : nothingYet();
}

function changeStore(change: (store: SocialStore) => SocialStore): Promise<SocialStore> {
  return changeJson(userDataFile(SOCIAL_FILENAME), SocialStore, nothingYet, change);
}

function nothingYet(): SocialStore {
  return { displayName: null, leagues: [] };
}
