import i18n from './i18n';

const MINUTE_MS = 60_000;

// ---- Times within a recording
//
//                   4 minutes    62 minutes
//   formatSec         04:05         62:05
//   formatElapsed      4:05         62:05
//   formatMoment       4:05       1:02:05
//   formatClock       04:05       1:02:05
//   formatPosition    04:05       1:02:05    to the nearest second, not the one before

export function formatSec(seconds: number): string {
  return formatElapsed(seconds).padStart(5, '0');
}

export function formatElapsed(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`;
}

export function formatMoment(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  if (whole < 3600) return formatElapsed(whole);
  return `${Math.floor(whole / 3600)}:${formatSec(whole % 3600)}`;
}

export function formatClock(seconds: number): string {
  return formatMoment(seconds).padStart(5, '0');
}

export function formatPosition(seconds: number): string {
  return formatClock(Math.round(seconds));
}

/** "90", "1:30" and "1:00:00"; null for anything that is no position. */
export function parsePosition(input: string): number | null {
  const parts = input.split(':').map((part) => part.trim());
  if (parts.length > 3 || !parts.every((part) => /^[0-9]+$/.test(part))) return null;
  return parts.reduce((seconds, part) => seconds * 60 + Number(part), 0);
}

/** How long something lasts: "4s", "1m 05s", "1h 02m". */
export function formatDuration(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds));
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor(whole / 60) % 60;
  if (hours > 0) return `${hours}h ${twoDigits(minutes)}m`;
  return minutes > 0 ? `${minutes}m ${twoDigits(whole % 60)}s` : `${whole}s`;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}

// ---- Dates

/** Writes every date of the windows: in the window's language, in the order and clock of the user's region. */
export function formatDate(
  date: Date | number,
  options: Intl.DateTimeFormatOptions = { year: 'numeric', month: 'short', day: 'numeric' },
): string {
  const key = JSON.stringify([i18n.language, options]);
  let formatter = formatters.get(key);
  if (!formatter) {
    // The browser's own language says nothing: it always speaks English. Its locale is the system's.
    const { region } = new Intl.Locale(Intl.DateTimeFormat().resolvedOptions().locale);
    const locale = region ? `${i18n.language}-${region}` : i18n.language;
    formatter = new Intl.DateTimeFormat(locale, options);
    formatters.set(key, formatter);
  }
  return formatter.format(date);
}

/** Making one takes far longer than using it, and lists show many dates. */
const formatters = new Map<string, Intl.DateTimeFormat>();

/** Empty for a time that can't be read. */
export function formatDay(iso: string, options?: Intl.DateTimeFormatOptions): string {
  const time = Date.parse(iso);
  return Number.isNaN(time) ? '' : formatDate(time, options);
}

export function formatDateTime(iso: string): string {
  return formatDay(iso, { dateStyle: 'medium', timeStyle: 'short' }) || '—';
}

/** The date as the minutes of a meeting begin with it. */
export function formatMeetingDate(iso: string): string {
  const date = formatDay(iso, {
    weekday: 'long',
    day: 'numeric',
    month: 'long',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
  return date || iso;
}

/** The age of a time in the shortest words. */
export function formatRelative(iso: string): string {
  const time = Date.parse(iso);
  if (Number.isNaN(time)) return '—';
  const minutes = Math.round((Date.now() - time) / MINUTE_MS);
  if (minutes < 1) return i18n.t('session.relative.justNow');
  if (minutes < 60) return i18n.t('session.relative.minutesAgo', { count: minutes });
  return hoursAgo(Math.round(minutes / 60), time);
}

/** The same to the nearest hour; empty for a time that can't be read. */
export function formatHoursAgo(iso: string): string {
  const time = Date.parse(iso);
  if (Number.isNaN(time)) return '';
  const hours = Math.round((Date.now() - time) / (60 * MINUTE_MS));
  return hours < 1 ? i18n.t('session.relative.justNow') : hoursAgo(hours, time);
}

function hoursAgo(hours: number, time: number): string {
  if (hours < 24) return i18n.t('session.relative.hoursAgo', { count: hours });
  const days = Math.round(hours / 24);
  return days < 30 ? i18n.t('session.relative.daysAgo', { count: days }) : formatDate(time);
}

// ---- Numbers and sizes

/** With as many decimals, after the language's own sign. */
export function formatNumber(value: number, decimals: number): string {
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return value.toLocaleString(i18n.language, { ...digits, useGrouping: false });
}

const KB = 1024;
const MB = 1024 * KB;
const GB = 1024 * MB;

export function formatBytes(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${formatNumber(bytes / KB, 0)} KB`;
  if (bytes < GB) return formatMegabytes(bytes, bytes < 10 * MB ? 1 : 0);
  return `${formatNumber(bytes / GB, 1)} GB`;
}

/** The parts of a recording are compared with each other, so large ones all stay in megabytes. */
export function formatMediaBytes(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  return bytes < MB ? `${formatNumber(bytes / KB, 1)} KB` : formatMegabytes(bytes, 1);
}

/** Room on the phone, in round numbers: "1 GB". */
export function formatRoomBytes(bytes: number): string {
  if (bytes >= GB) return `${formatNumber(bytes / GB, bytes % GB === 0 ? 0 : 1)} GB`;
  if (bytes >= MB) return formatMegabytes(bytes, 0);
  return `${Math.max(1, Math.round(bytes / KB))} KB`;
}

export function formatMegabytes(bytes: number, decimals: number): string {
  return `${formatNumber(bytes / MB, decimals)} MB`;
}

// ---- Words

/** The texts name the keys of a Mac's keyboard; elsewhere Control does the same. */
export function withOwnKeys(text: string): string {
  const isMac = navigator.platform.includes('Mac');
  return isMac ? text : text.replace('⌘', 'Ctrl+').replace('Cmd', 'Ctrl');
}

/** A text without the sign that it begins or ends with ("■ Stop"), where a drawn icon stands for it. */
export function withoutSign(text: string): string {
  return text.replace(/^[^\p{L}\p{N}]+|\s*\p{Emoji_Presentation}$/gu, '');
}

export function fileNameOf(path: string): string {
  return path.split(/[\\/]/).at(-1) ?? '';
}
