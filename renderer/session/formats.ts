import type { TFunction } from 'i18next';
import { formatDate } from '../data/i18n';

const HOUR_MS = 3_600_000;

/** Sizes of recordings are compared with each other, so they all stay in megabytes. */
export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const kilobytes = bytes / 1024;
  return kilobytes < 1024 ? `${kilobytes.toFixed(1)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`;
}

/** Minutes and seconds; minutes count on after an hour. */
export function formatDuration(ms: number): string {
  if (!(ms >= 0 && ms < Number.POSITIVE_INFINITY)) return '—';
  const seconds = Math.round(ms / 1000);
  return `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

export function formatMeetingDate(iso: string): string {
  const time = Date.parse(iso);
  if (Number.isNaN(time)) return iso;
  return formatDate(time, {
    weekday: 'long',
    day: 'numeric',
    month: 'long',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
}

/** How long ago, in the shortest words. */
export function formatRelative(iso: string, t: TFunction): string {
  const time = Date.parse(iso);
  if (Number.isNaN(time)) return '';
  const hours = Math.round((Date.now() - time) / HOUR_MS);
  if (hours < 1) return t('session.relative.justNow');
  if (hours < 24) return t('session.relative.hoursAgo', { count: hours });
  const days = Math.round(hours / 24);
  return days < 30 ? t('session.relative.daysAgo', { count: days }) : formatDate(time);
}

/** "90", "1:30" and "1:00:00"; null for anything that is no position. */
export function parseMmSs(input: string): number | null {
  const parts = input.split(':').map((part) => part.trim());
  if (parts.length > 3 || !parts.every((part) => /^[0-9]+$/.test(part))) return null;
  return parts.reduce((seconds, part) => seconds * 60 + Number(part), 0);
}

/** "02:05", and from an hour on "1:02:05". */
export function formatMmSs(sec: number): string {
  const seconds = Math.max(0, Math.round(sec));
  const hours = Math.floor(seconds / 3600);
  const rest = `${twoDigits(Math.floor(seconds / 60) % 60)}:${twoDigits(seconds % 60)}`;
  return hours > 0 ? `${hours}:${rest}` : rest;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
