import type { CaptureSource } from '../../../shared/contracts/recording';

/** The Teams app's own sections, which are never the name of a meeting. */
const TEAMS_SECTIONS = new Set([
  'microsoft teams',
  'chat',
  'teams',
  'calendar',
  'kalender',
  'activity',
  'aktivitet',
  'calls',
  'samtaler',
  'files',
  'filer',
  'apps',
  'apper',
  'onedrive',
  'assignments',
  'oppgaver',
]);
const TEAMS_SUFFIX = /\s*\|\s*microsoft teams$/i;
const BROWSER_SUFFIX =
  / [-–—] (google chrome|chromium|microsoft edge|mozilla firefox|firefox|brave|arc|safari|opera|vivaldi)$/i;
const BARE_MEET = /^meet [-–] [a-z]{3}-[a-z]{4}-[a-z]{3}$/i;
const MEET_SUFFIX = /\s[-–]\sgoogle meet$/i;
const WEBEX_SUFFIX = /\s[-–]\s(cisco )?webex( meetings)?$/i;
const HUDDLE = /^huddle\b.*\|\s*slack$/i;
const MAX_TITLE = 120;

/** 2 is the window of a running call, 1 that of a program for calls, 0 any other. */
export function meetingWindowScore(name: string): 0 | 1 | 2 {
  const title = clean(name);
  if (/^microsoft teams$/i.test(title)) return 1;
  if (TEAMS_SUFFIX.test(title)) return keepTitle(title.replace(TEAMS_SUFFIX, '')) ? 2 : 1;
  if (/^zoom meeting\b/i.test(title)) return 2;
  if (/^zoom\b/i.test(title)) return 1;
  if (BARE_MEET.test(title) || MEET_SUFFIX.test(title) || /^google meet\b/i.test(title)) return 2;
  if (/webex/i.test(title)) return /meeting|møte/i.test(title) ? 2 : 1;
  if (HUDDLE.test(title) || /^facetime$/i.test(title)) return 2;
  return /^(slack|discord|skype)\b/i.test(title) ? 1 : 0;
}

/** The one running call, or null when the user has to choose: `candidates` has running calls first. */
export function pickMeetingWindow(sources: CaptureSource[]): {
  best: CaptureSource | null;
  candidates: CaptureSource[];
} {
  const withScore = (score: number) =>
    sources.filter(({ kind, name }) => kind === 'window' && meetingWindowScore(name) === score);
  const calls = withScore(2);
  return {
    best: calls.length === 1 ? calls[0]! : null,
    candidates: [...calls, ...withScore(1)],
  };
}

/** What the meeting is called, where its window says so. */
export function meetingTitleFromWindow(name: string): string | null {
  const title = clean(name);
  const suffix = [TEAMS_SUFFIX, MEET_SUFFIX, WEBEX_SUFFIX].find((ending) => ending.test(title));
  if (suffix !== TEAMS_SUFFIX && /^zoom\b/i.test(title)) return null;
  if (suffix) return keepTitle(title.replace(suffix, ''));
  const [, where] = /^huddle:?\s*(.*?)\s*\|\s*slack$/i.exec(title) ?? [];
  return where === undefined ? null : keepTitle(`Huddle ${where}`);
}

/** Without the number of unread messages and the name of the browser. */
function clean(name: string): string {
  return name
    .replace(/^\(\d+\)\s*/, '')
    .replace(BROWSER_SUFFIX, '')
    .replace(/\s+/g, ' ')
    .trim();
}

function keepTitle(raw: string): string | null {
  const title = raw.replace(/\s+/g, ' ').trim();
  if (!title || TEAMS_SECTIONS.has(title.toLowerCase())) return null;
  return title.length > MAX_TITLE ? `${title.slice(0, MAX_TITLE - 1).trimEnd()}…` : title;
}
