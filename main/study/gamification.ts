import { z } from 'zod';
import {
  computeXpDelta,
  defaultProfile,
  emptyWeekStats,
  GAMIFICATION_FILENAME,
  GAMIFICATION_SCHEMA_VERSION,
  type GamificationDelta,
  GamificationProfile,
  isoWeekKey,
  localDayKey,
  mergeGamificationProfiles,
  rolloverProfile,
  type StudyEvent,
  withDateOf,
} from '../../shared/gamification';
import { emitEvent } from '../core/ipc';
import { createListeners } from '../core/listeners';
import { changeJson, readJson, userDataFile } from '../store/foundations';

// ---- XP for what was studied

/** Tells whoever passes on what the user has earned, beyond this computer's windows. */
export const studyAwards = createListeners<GamificationDelta>();

/** Comes after the study event's own work is stored, which it never fails: then there is no award. */
export async function awardForStudyEvent(
  event: StudyEvent,
): Promise<GamificationDelta | undefined> {
  try {
    const delta = await awardXp(event);
    emitEvent('gamification:event', delta);
    studyAwards.tell(delta);
    return delta;
  } catch (error) {
    console.error(`[gamification] award failed: ${error}`);
    return undefined;
  }
}

/** For new study material, which earns by its number of cards. */
export async function withDeckAward<T extends { cardCount: number }>(
  result: T,
): Promise<T & { gamification?: GamificationDelta }> {
  const { cardCount } = result;
  if (cardCount <= 0) return result;
  const gamification = await awardForStudyEvent({ kind: 'deck', cardCount });
  return gamification ? { ...result, gamification } : result;
}

async function awardXp(event: StudyEvent): Promise<GamificationDelta> {
  let delta: GamificationDelta | undefined;
  await changeProfile((profile) => {
    const scored = computeXpDelta(event, profile, new Date());
    delta = scored.delta;
    return scored.profile;
  });
  return delta!;
}

// ---- The user's profile

/** As it stands today: a new day's quests are stored when somebody first asks for them. */
export async function getProfile(): Promise<GamificationProfile> {
  const read = await readJson(profilePath(), StoredProfile).catch(() => null);
  const profile = read?.state === 'ok' ? read.value : defaultProfile();
  const today = rolledOver(profile);
  // A full disk is no reason to show nothing.
  return today === profile ? profile : changeProfile((current) => current).catch(() => today);
}

export function setDailyGoal(dailyGoal: number): Promise<GamificationProfile> {
  return changeProfile((profile) => ({ ...profile, dailyGoal }));
}

export function resetProfile(): Promise<GamificationProfile> {
  return changeProfile(() => defaultProfile());
}

/** Takes in what was earned on another device. */
export async function applyRemoteProfile(
  remote: GamificationProfile,
): Promise<{ profile: GamificationProfile; changed: boolean }> {
  let changed = false;
  const profile = await changeProfile((current) => {
    const merged = withDateOf(mergeGamificationProfiles(current, remote), current);
    changed = JSON.stringify(merged) !== JSON.stringify(current);
    return changed ? merged : undefined;
  });
  if (changed) emitEvent('study:changed', {});
  return { profile, changed };
}

/** `change` gets the profile of today, and answers undefined when nothing is to be written. */
function changeProfile(
  change: (profile: GamificationProfile) => GamificationProfile | undefined,
): Promise<GamificationProfile> {
  return changeJson(
    profilePath(),
    StoredProfile,
    () => defaultProfile(),
    (stored) => change(rolledOver(stored)),
  );
}

function rolledOver(profile: GamificationProfile): GamificationProfile {
  return rolloverProfile(profile, localDayKey(), isoWeekKey());
}

/** The first version knew no weeks. */
const StoredProfile = z.preprocess((raw) => {
  const old = raw as { schemaVersion?: unknown; weekStats?: unknown } | null;
  return old?.schemaVersion === 1 && old.weekStats === undefined
    ? { ...old, schemaVersion: GAMIFICATION_SCHEMA_VERSION, weekStats: emptyWeekStats() }
    : raw;
}, GamificationProfile);

function profilePath(): string {
  return userDataFile(GAMIFICATION_FILENAME);
}
