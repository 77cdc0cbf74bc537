import { readFile, rm, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { can } from '../../shared/editions';
import { userDataFile } from '../store/foundations';
import { awardForStudyEvent, studyAwards } from '../study/gamification';
import {
  createLeague,
  getLeague,
  getSocialState,
  joinLeague,
  leaveLeague,
  scheduleLeagueReport,
  setDisplayName,
} from './leagues';
import { cloudForTests, signIn } from './testCloud';

vi.mock('../../shared/editions', { spy: true });

const service = cloudForTests();
beforeEach(async () => {
  await rm(userDataFile('social.json'), { force: true });
  service.trouble = () => undefined;
});

test('a burst of awards is reported once, ten seconds after the first, and only to a league', async () => {
  const { reports } = service.leagues;
  const earn = () => awardForStudyEvent({ kind: 'flashcard', rating: 3 });
  const stop = studyAwards.add(scheduleLeagueReport);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    await earn();
    await vi.advanceTimersByTimeAsync(10_000);
    const store = { displayName: 'Ada', leagues: [{ code: 'RACE10', name: 'Crew' }] };
    await writeFile(userDataFile('social.json'), JSON.stringify(store));
    await earn();
    await vi.advanceTimersByTimeAsync(6000);
    await earn();
    expect(reports).toEqual([]);
    await vi.advanceTimersByTimeAsync(4000);
    await vi.waitFor(() => expect(reports).toEqual([{ user: 'ada', xp: 84, streak: 1 }]));
  } finally {
    vi.useRealTimers();
    stop();
  }
});

test('friends race under their names, and a league is left here also without the service', async () => {
  const code = service.leagues.create('kari', 'Crew');
  const joined = await joinLeague(code, `  ${'Ada'.padEnd(40, 'a')} `);
  expect(joined).toMatchObject({ ok: true, ranking: { name: 'Crew', entries: [{}, {}] } });
  const state = { optedIn: true, displayName: 'Ada'.padEnd(32, 'a'), leagues: [{ code }] };
  expect(await getSocialState()).toMatchObject(state);

  // Joined anew it moves to the end; a blank name changes nothing.
  const own = await createLeague('Mine', ' ');
  await joinLeague(code, ' ');
  const { leagues, displayName } = await getSocialState();
  expect(leagues.map((league) => league.code)).toEqual([own.ok && own.code, code]);
  expect(displayName).toBe(state.displayName);

  signIn(service);
  await leaveLeague(code);
  expect((await getSocialState()).leagues).toHaveLength(1);
  expect(await getLeague(code)).toEqual({ ok: false, error: 'no_identity' });
  expect(service.requests).not.toContain('POST /v1/social/leave');
});

test.each([
  { given: 'an unknown code', trouble: undefined, error: 'not_found' },
  { given: 'a broken line', trouble: 'broken' as const, error: 'network' },
  { given: 'a page that is no answer', trouble: { status: 502, json: [] }, error: 'network' },
])('$given joins nothing', async ({ trouble, error }) => {
  service.trouble = () => trouble;
  expect(await joinLeague('NOBODY', 'Ada')).toEqual({ ok: false, error });
  expect(await getSocialState()).toEqual({ optedIn: false, displayName: null, leagues: [] });
});

test('a ranking that does not come is an empty one', async () => {
  const code = service.leagues.create('kari', 'Crew');
  service.trouble = ({ path }) => (path.endsWith('/league') ? 'broken' : undefined);
  const ranking = { code, name: 'Crew', week: '', entries: [] };
  expect(await joinLeague(code, 'Ada')).toEqual({ ok: true, ranking });
});

test('an edition without leagues asks nobody', async () => {
  await createLeague('Mine', 'Ada');
  vi.mocked(can).mockReturnValue(false);
  const { length } = service.requests;
  expect(await getSocialState()).toEqual({ optedIn: false, displayName: null, leagues: [] });
  expect(await createLeague('Other', 'Ada')).toEqual({ ok: false, error: 'unsupported' });
  await setDisplayName('Eva');
  expect(service.requests).toHaveLength(length);
  expect(await readFile(userDataFile('social.json'), 'utf8')).not.toContain('token');
  vi.mocked(can).mockReset();
});
