import type { TFunction } from 'i18next';
import type { ArtifactAudience } from '../../../shared/artifactTypes';
import { audienceFor } from '../../../shared/audience';
import type { TaskItemWire } from '../../../shared/contracts/sessionItems';
import type { TranscriptWire } from '../../../shared/contracts/transcription';
import type { GenericArtifactItemWire } from '../../../shared/records';
import { groupByToken, legalTokenLabel, tokenOf } from '../../parts/legalTokens';
import { tasksToPlainText } from '../minutes';
import { CASE_TYPES, type CaseType, type CaseTypeId, visibleRows } from './caseTypes';

/** The case note, what the client gets, and everything with the transcript. */
export type LegalExportMode = 'internal' | 'client' | 'full';

export interface LegalExportInput {
  sessionTitle: string;
  startedAt: string;
  summary: string | null;
  tasks: readonly TaskItemWire[];
  /** By artifact type. */
  items: Partial<Record<string, GenericArtifactItemWire[] | null>>;
  transcript: TranscriptWire | null;
}

/** File names are cut at this length. */
const MOST_NAME = 120;

const SECTIONS: CaseTypeId[] = [
  'case_developments',
  'case_facts',
  'case_timeline',
  'case_actors',
  'case_documents',
  'case_deadlines',
  'open_questions',
];

/** The case as markdown. What the firm keeps to itself is never in the client's document. */
export function buildLegalExport(
  mode: LegalExportMode,
  {
    t,
    audienceOverrides,
    includeOptional,
    ...input
  }: LegalExportInput & {
    t: TFunction;
    /** The settings' `artifactAudience`. */
    audienceOverrides: Readonly<Record<string, ArtifactAudience>>;
    /** The types that the user has ticked for this document. */
    includeOptional: readonly string[];
  },
): { markdown: string; suggestedName: string } {
  const { sessionTitle, startedAt, summary, tasks, items, transcript } = input;
  const isForClient = mode === 'client';
  const isIncluded = (typeId: string) => {
    const audience = audienceFor(typeId, audienceOverrides);
    return (
      !isForClient ||
      audience === 'client' ||
      (audience === 'optional' && includeOptional.includes(typeId))
    );
  };

  const lines = [`# ${oneLine(sessionTitle)}`, `*${startedAt.slice(0, 10)}*`, ''];
  const add = (heading: string, content: string[]) =>
    lines.push(`## ${heading}`, '', ...content, '');
  if (!isForClient) {
    lines.push(`**${t('session.legal.export.internalMark')}**`, '');
    // The document has headings of its own above those of the note.
    if (summary?.trim()) lines.push(summary.trim().replace(/^##+ /gm, '#$&'), '');
  }
  for (const typeId of SECTIONS) {
    const rows = visibleRows(items[typeId]) ?? [];
    if (rows.length === 0 || !isIncluded(typeId)) continue;
    const content =
      typeId === 'case_facts' ? factGroups(rows, t) : rows.map((row) => line(typeId, row, t));
    if (typeId === 'case_deadlines' && !isForClient) {
      content.push('', `*${t('session.legal.deadlineGuardrail')}*`);
    }
    add(t(`session.artifactTypes.${typeId}.name`), content);
  }
  if (tasks.length > 0 && isIncluded('tasks')) {
    add(t('session.tasks.title'), [tasksToPlainText(tasks)]);
  }
  if (mode === 'full' && transcript?.utterances.length) {
    const labels = new Map(transcript.speakers.map(({ id, label }) => [id, label]));
    add(
      t('session.legal.export.transcript'),
      transcript.utterances.map(
        ({ speakerId, text }) => `**${labels.get(speakerId) || speakerId}:** ${text}`,
      ),
    );
  }
  // Whom a document is for is seen by the end of its name.
  const suffix = ` – ${t(`session.legal.export.suffix.${mode}`)}`;
  return {
    markdown: lines.join('\n'),
    suggestedName: sessionTitle.slice(0, MOST_NAME - suffix.length) + suffix,
  };
}

function factGroups(facts: GenericArtifactItemWire[], t: TFunction): string[] {
  return groupByToken(facts, 'kind', 'factKind').flatMap(({ token, items }) => [
    ...(token ? [`### ${factGroupHeading(token, t)}`] : []),
    ...items.map((item) => line('case_facts', item, t)),
  ]);
}

export function factGroupHeading(token: string, t: TFunction): string {
  return t(`session.legal.factGroups.${token}`, {
    defaultValue: legalTokenLabel(t, 'factKind', token),
  });
}

/** One item as a bullet. A fact's word stands above its group. */
function line(typeId: CaseTypeId, item: GenericArtifactItemWire, t: TFunction): string {
  const { text, date, word, detail }: CaseType = CASE_TYPES[typeId];
  const of = (field: string | undefined) => oneLine(item.fields[field ?? ''] ?? '');
  const said = typeId === 'case_actors' ? `**${of(text)}**` : of(text);
  const dated = of(date).trim() ? `${of(date)} — ${said}` : said;
  const token = word && typeId !== 'case_facts' ? tokenOf(item, word.field) : '';
  const label = wordOf();
  // The documents leave a date's source and a deadline's basis out.
  const more = date ? '' : of(detail?.field);
  return `- ${dated}${label && ` *(${label})*`}${more && ` — ${more}`}`;

  function wordOf(): string {
    if (typeId === 'case_deadlines' && item.reviewed) return t('session.legal.confirmedChip');
    return token && word ? legalTokenLabel(t, word.vocabulary, token) : '';
  }
}

/** A line break would end the bullet, and what follows could read as a heading. */
function oneLine(text: string): string {
  return text.replace(/\s*\n\s*/g, ' ');
}
