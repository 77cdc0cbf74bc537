const DOMAIN = 'orbelo.invalid';
const DAY_MS = 86_400_000;

/** "20251231" of a date field that begins with such a date; what follows it is a remark. */
export function icsDateOf(dateField = ''): string | null {
  const date = /^\d{4}-\d{2}-\d{2}/.exec(dateField.trim())?.[0];
  return date && isDay(date) ? compact(date) : null;
}

/** There is no 30 February, whatever a model writes. */
function isDay(date: string): boolean {
  const time = Date.parse(date);
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(date);
}

/** A calendar with one all-day event, as RFC 5545 wants it. */
export function buildDeadlineIcs({
  date,
  summary,
  description,
  uid,
  nowIso,
}: {
  date: string;
  summary: string;
  description?: string;
  uid: string;
  nowIso: string;
}): string {
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Orbelo//Legal//NO',
    'BEGIN:VEVENT',
    `UID:${esc(uid)}@${DOMAIN}`,
    `DTSTAMP:${compact(nowIso).replace(/\.\d{3}/, '')}`,
    `DTSTART;VALUE=DATE:${date}`,
    `DTEND;VALUE=DATE:${dayAfter(date)}`,
    `SUMMARY:${esc(summary)}`,
    ...(description ? [`DESCRIPTION:${esc(description)}`] : []),
    'END:VEVENT',
    'END:VCALENDAR',
  ];
  return lines.map((line) => `${line}\r\n`).join('');
}

/** The end of an event is the first day that doesn't belong to it. */
function dayAfter(date: string): string {
  const iso = date.replace(/(\d{4})(\d\d)(\d\d)/, '$1-$2-$3');
  return compact(new Date(Date.parse(iso) + DAY_MS).toISOString().slice(0, 10));
}

function compact(iso: string): string {
  return iso.replace(/[-:]/g, '');
}

function esc(text: string): string {
  return text.replace(/[\\;,]/g, '\\$&').replace(/\r?\n/g, '\\n');
}
