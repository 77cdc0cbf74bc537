import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { marked } from 'marked';
import type { SearchKind } from '../../../shared/contracts/search';
import type { Session } from '../../../shared/session';
import { parseSessionFile, type SessionFileName } from '../../../shared/sessionFiles';

/** A stretch of text that is found as one. */
export interface Chunk {
  kind: SearchKind | 'title';
  text: string;
  personId?: string;
  spans?: Span[];
}

/** Where an utterance begins: its offset in the chunk's text, then its id and its second. */
export type Span = [offset: number, utteranceId: string, startSec: number];

const LONGEST_JOINED = 480;

/** All that can be found of a session. A file that is missing or damaged adds nothing. */
export function readChunks(sessionDir: string, session: Session): Chunk[] {
  const read = (name: string) => readFileSync(join(sessionDir, name), 'utf8');
  const parse = <F extends SessionFileName>(file: F) => parseSessionFile(file, read(file));
  const chunks: Chunk[] = [
    { kind: 'title', text: beside(session.title) },
    ...orNone(() =>
      joinTexts(parse('transcript.json').utterances).map(({ text, parts }) => ({
        kind: 'transcript',
        text,
        spans: parts.map(([offset, { id, startSec }]): Span => [offset, id, startSec]),
      })),
    ),
    ...orNone(() => {
      const lines = withoutMarks(read('summary.md')).split('\n');
      return joinTexts(lines.map((text) => ({ text }))).map(({ text }) => ({
        kind: 'summary',
        text,
      }));
    }),
    ...orNone(() =>
      parse('tasks.json').items.map(({ title, assignee, notes }) => ({
        kind: 'task',
        text: beside(title, assignee, notes),
      })),
    ),
    ...orNone(() =>
      parse('decisions.json').items.map(({ text, rationale }) => ({
        kind: 'decision',
        text: beside(text, rationale),
      })),
    ),
    ...orNone(() =>
      parse('mentions.json')
        .items.filter(({ dismissed }) => !dismissed)
        .map(({ name, aliases = [], personId }) => ({
          kind: 'mention',
          text: beside(name, ...aliases),
          personId,
        })),
    ),
  ];
  return chunks.filter(({ text }) => text);
}

function orNone(read: () => Chunk[]): Chunk[] {
  try {
    return read();
  } catch {
    return [];
  }
}

interface Joined<T> {
  text: string;
  /** Each with its offset in the text. */
  parts: [offset: number, item: T][];
}

/** A short text says little by itself, so successive ones are joined up to a length. */
export function joinTexts<T extends { text: string }>(items: T[]): Joined<T>[] {
  const all: Joined<T>[] = [];
  for (const item of items) {
    const text = clean(item.text);
    if (!text) continue;
    const last = all.at(-1);
    if (last && last.text.length + 1 + text.length <= LONGEST_JOINED) {
      last.parts.push([last.text.length + 1, item]);
      last.text += ` ${text}`;
    } else {
      all.push({ text, parts: [[0, item]] });
    }
  }
  return all;
}

function beside(...texts: (string | undefined)[]): string {
  return texts
    .map((text = '') => clean(text))
    .filter(Boolean)
    .join(' · ');
}

function clean(text: string): string {
  return text.normalize('NFC').replace(/\s+/g, ' ').trim();
}

const CHARACTERS: Record<string, string> = {
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&amp;': '&',
};

/** The words of a markdown text, each block on a line of its own. */
function withoutMarks(markdown: string): string {
  return marked
    .parse(markdown, { async: false })
    .replace(/<[^>]*>/g, '')
    .replace(/&(?:lt|gt|quot|#39|amp);/g, (entity) => CHARACTERS[entity]!);
}
