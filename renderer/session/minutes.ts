import type { TFunction } from 'i18next';
import type { PersonWire } from '../../shared/contracts/directory';
import type { DecisionWire, TaskItemWire } from '../../shared/contracts/sessionItems';
import { toPlainText } from '../parts/plainText';
import type { DecisionList, MentionList, TaskList } from './page';

export interface MinutesOptions {
  title: string;
  dateStr: string;
  summary: string | null;
  tasks: TaskList | null;
  decisions: DecisionList | null;
  attendees: string[];
  /** "raw" gives markdown. */
  view: 'raw' | 'rendered';
  t: TFunction;
}

/** The meeting as one document, to be sent on. What is empty is left out. */
export function buildMinutes(options: MinutesOptions): string {
  const { title, dateStr, summary, tasks, decisions, attendees, view, t } = options;
  const list = (heading: string, lines: string) => lines && `## ${heading}\n${lines}`;
  const markdown = [
    dateStr ? `# ${title}\n*${dateStr}*` : `# ${title}`,
    list(t('session.minutesDoc.attendees'), attendees.map((name) => `- ${name}`).join('\n')),
    summary?.trim(),
    list(t('session.minutesDoc.tasks'), tasksToPlainText(tasks?.items)),
    list(t('session.minutesDoc.decisions'), decisionsToPlainText(decisions?.items)),
  ]
    .filter(Boolean)
    .join('\n\n');
  return view === 'raw' ? markdown : toPlainText(markdown);
}

export function tasksToPlainText(tasks: readonly TaskItemWire[] = []): string {
  return tasks
    .map(({ title, done, assignee, deadline }) => {
      const details = [assignee, deadline].filter(Boolean).join(', ');
      return `- [${done ? 'x' : ' '}] ${title}${details && ` (${details})`}`;
    })
    .join('\n');
}

export function decisionsToPlainText(decisions: readonly DecisionWire[] = []): string {
  return decisions
    .map(({ text, rationale }) => `- ${text}${rationale ? ` — ${rationale}` : ''}`)
    .join('\n');
}

/** Everyone who is mentioned as a person, each once, under the name that the directory has. */
export function attendeeNames(
  mentions: MentionList | null,
  people: readonly PersonWire[],
): string[] {
  const nameOf = new Map(people.map(({ id, name }) => [id, name]));
  const names = new Map<string, string>();
  for (const { kind, dismissed, personId, name } of mentions?.items ?? []) {
    if (kind !== 'person' || dismissed) continue;
    const shown = (nameOf.get(personId ?? '') ?? name).trim();
    const key = shown.toLowerCase();
    if (key && !names.has(key)) names.set(key, shown);
  }
  return [...names.values()];
}
