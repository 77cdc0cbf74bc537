import { platform } from '../../platform';
import { localDayKey, streakView } from '../../shared/gamification';
import { emitEvent } from '../core/ipc';
import { findMainWindow } from '../core/mainWindow';
import { getSettings } from '../core/settings';
import { getProfile } from '../study/gamification';
import { buildStudyQueue } from '../study/studyQueue';
import { tMain } from './i18n';

const FIRST_CHECK_MS = 30_000;
const CHECK_INTERVAL_MS = 15 * 60_000;
const DEFAULT_HOUR = 19;

/** Once a day, at the hour the user has chosen or later, when a streak is at risk or cards are due. */
export function startStudyReminders(): void {
  // A check that fails says nothing: the next one comes soon.
  const check = () => void maybeNotify().catch(() => {});
  setTimeout(check, FIRST_CHECK_MS).unref();
  setInterval(check, CHECK_INTERVAL_MS).unref();
}

/** The day on which the user has been reminded, or had studied already. */
let lastFiredDay = '';

export async function maybeNotify(): Promise<void> {
  if (!platform.notifications.isSupported()) return;
  const { enabled, hour } = await reminderConfig();
  const time = new Date();
  const today = localDayKey(time);
  if (!enabled || time.getHours() < hour || lastFiredDay === today) return;

  const state = await reminderState(today);
  const body = reminderBody(state);
  if (!state.studiedToday && !body) return;
  lastFiredDay = today;
  if (body && !state.studiedToday) {
    platform.notifications.show({ title: tMain('reminders.title'), body }, openStudyHome);
  }
}

async function reminderConfig(): Promise<{ enabled: boolean; hour: number }> {
  return (await getSettings()).studyReminders ?? { enabled: true, hour: DEFAULT_HOUR };
}

interface ReminderState {
  streakCurrent: number;
  studiedToday: boolean;
  streakAtRisk: boolean;
  dueCount: number;
}

async function reminderState(today: string): Promise<ReminderState> {
  const { streak } = await getProfile();
  const { studiedToday, atRisk, displayCurrent } = streakView(streak, today);
  // Looking through all cards is only worth it when they decide.
  const countDue = () =>
    buildStudyQueue({ space: 'study' }).then(
      ({ counts }) => counts.due,
      () => 0,
    );
  return {
    streakCurrent: displayCurrent,
    studiedToday,
    streakAtRisk: atRisk,
    dueCount: studiedToday || atRisk ? 0 : await countDue(),
  };
}

function reminderBody({ streakAtRisk, streakCurrent, dueCount }: ReminderState): string | null {
  if (streakAtRisk) return tMain('reminders.streak', { days: streakCurrent });
  return dueCount > 0 ? tMain('reminders.due', { count: dueCount }) : null;
}

function openStudyHome(): void {
  const window = findMainWindow();
  if (window?.isMinimized()) window.restore();
  window?.show();
  window?.focus();
  emitEvent('study:openHome', {});
}
