import i18n, { formatDate, formatNumber } from './i18n';

const MINUTE_MS = 60_000;

/** The age of a time in the shortest words. */
export function formatRelative(iso: string): string {
  const time = Date.parse(iso);
  if (Number.isNaN(time)) return '—';
  const minutes = Math.round((Date.now() - time) / MINUTE_MS);
  if (minutes < 1) return i18n.t('session.relative.justNow');
  if (minutes < 60) return i18n.t('session.relative.minutesAgo', { count: minutes });
  const hours = Math.round(minutes / 60);
  if (hours < 24) return i18n.t('session.relative.hoursAgo', { count: hours });
  const days = Math.round(hours / 24);
  return days < 30 ? i18n.t('session.relative.daysAgo', { count: days }) : formatDate(time);
}

export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const kilobytes = bytes / 1024;
  if (kilobytes < 1024) return `${kilobytes.toFixed(0)} KB`;
  const megabytes = kilobytes / 1024;
  if (megabytes < 1024) return `${formatNumber(megabytes, megabytes < 10 ? 1 : 0)} MB`;
  return `${formatNumber(megabytes / 1024, 1)} GB`;
}

/** Minutes and seconds; long recordings count on in minutes. */
export function formatSec(seconds: number): string {
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0');
  return `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

/** The time of a running recording. Minutes count on after an hour: 62:05. */
export function formatElapsed(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;
}

/** A moment of a recording: "4:05", and from an hour on "1:02:09". */
export function formatMoment(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  const hours = Math.floor(whole / 3600);
  if (hours === 0) return formatElapsed(whole);
  const [minutes = '', rest] = formatElapsed(whole % 3600).split(':');
  return `${hours}:${minutes.padStart(2, '0')}:${rest}`;
}

export function formatDateTime(iso: string): string {
  const time = Date.parse(iso);
  return Number.isNaN(time) ? '—' : formatDate(time, { dateStyle: 'medium', timeStyle: 'short' });
}

/** Empty for a time that can't be read. */
export function formatDay(iso: string, options?: Intl.DateTimeFormatOptions): string {
  const time = Date.parse(iso);
  return Number.isNaN(time) ? '' : formatDate(time, options);
}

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
