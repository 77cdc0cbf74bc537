import type { TFunction } from 'i18next';
import { useTranslation } from 'react-i18next';
import type { GenericArtifactItemWire } from '../../../shared/records';
import type { Session } from '../../../shared/session';
import type { TextKey } from '../../../shared/translations';
import { invoke } from '../../data/bridge';
import { sessionsBus } from '../../data/sessionsBus';
import { groupByToken, legalTokenChip, legalTokenLabel, tokenOf } from '../../parts/legalTokens';
import { ofReading, type SessionPageState } from '../page';
import type { GenericArtifacts } from '../useGenericArtifacts';
import { CASE_TYPES, type CaseType, type CaseTypeId, visibleRows } from './caseTypes';
import { buildDeadlineIcs, icsDateOf } from './deadlineIcs';
import { LegalCard, LegalGroupHeading, LegalItemRow, type LegalRowVerb } from './LegalCard';
import { factGroupHeading } from './legalExport';

const MOST_NAME = 256;

const LOOKS = {
  case_facts: { accent: 'summary', groupsBy: 'kind' },
  case_developments: { accent: 'task' },
  case_timeline: { accent: 'decision' },
  case_actors: { accent: 'mention' },
  case_deadlines: {
    accent: 'task',
    isWork: true,
    banner: 'session.legal.deadlineGuardrail',
  },
  case_documents: { accent: 'decision', isWork: true, groupsBy: 'status' },
  open_questions: { accent: 'mention', isWork: true, title: 'session.legal.openQuestionsTitle' },
} satisfies Record<CaseTypeId, Look>;

interface Look {
  accent: 'summary' | 'task' | 'decision' | 'mention';
  /** It stands right of the margin line. */
  isWork?: boolean;
  /** The field whose word heads the groups. */
  groupsBy?: string;
  title?: TextKey;
  banner?: TextKey;
}

type Patch = Pick<Partial<GenericArtifactItemWire>, 'fields' | 'dismissed' | 'reviewed'>;

/** The items of one kind in the reading on show, with what a lawyer does with them. */
export function CaseCard({
  typeId,
  session,
  art,
  generic: { items, failures, generating, regenerate },
  onPlay,
}: {
  typeId: CaseTypeId;
  session: Session;
  art: Pick<SessionPageState, 'transcript' | 'currentExtractionId'>;
  generic: GenericArtifacts;
  onPlay: (sec: number) => void;
}) {
  const { t } = useTranslation();
  const { text, date, word, detail }: CaseType = CASE_TYPES[typeId];
  const { accent, isWork = false, groupsBy, title, banner }: Look = LOOKS[typeId];
  const rows = visibleRows(items[typeId]);
  const hasDates = Boolean(rows?.some(({ fields }) => fields[date ?? '']?.trim()));
  const reading = { sessionId: session.id, ...ofReading(art.currentExtractionId) };
  const change = async (itemId: string, patch: Patch) => {
    await invoke('artifact:updateItem', { ...reading, artifactTypeId: typeId, itemId, ...patch });
    sessionsBus.emit(session.id);
  };

  const drawRow = (item: GenericArtifactItemWire) => (
    <LegalItemRow
      key={item.id}
      item={item}
      transcript={art.transcript}
      text={item.fields[text] ?? ''}
      date={hasDates ? (item.fields[date ?? ''] ?? '') : undefined}
      word={wordOf(typeId, item, t)}
      detail={
        detail && item.fields[detail.field]?.trim()
          ? `${t(detail.label)}: ${item.fields[detail.field]}`
          : null
      }
      verbs={verbsOf(typeId, item, session, (patch) => change(item.id, patch), t)}
      isWork={isWork}
      onSeek={onPlay}
      onSaveText={(saved) => change(item.id, { fields: { [text]: saved } })}
      onRemove={typeId === 'open_questions' ? null : () => change(item.id, { dismissed: true })}
    />
  );
  return (
    <LegalCard
      title={t(title ?? `session.artifactTypes.${typeId}.name`)}
      accent={accent}
      rows={rows}
      failure={failures[typeId]}
      generating={generating === typeId}
      onRegenerate={() => void regenerate(typeId)}
      banner={banner && t(banner)}
    >
      {groupsBy && word
        ? groupByToken(rows ?? [], groupsBy, word.vocabulary).map(({ token, items }) => (
            <div key={token}>
              {token && (
                <LegalGroupHeading
                  label={
                    typeId === 'case_facts'
                      ? factGroupHeading(token, t)
                      : legalTokenLabel(t, word.vocabulary, token)
                  }
                  count={items.length}
                />
              )}
              {items.map(drawRow)}
            </div>
          ))
        : rows?.map(drawRow)}
    </LegalCard>
  );
}

function wordOf(typeId: CaseTypeId, item: GenericArtifactItemWire, t: TFunction) {
  const { word }: CaseType = CASE_TYPES[typeId];
  if (typeId === 'case_deadlines' && item.reviewed) {
    return { label: t('session.legal.confirmedChip'), tone: 'hue-emerald' };
  }
  const token = word ? tokenOf(item, word.field) : '';
  // A document's group says it already.
  if (!word || !token || typeId === 'case_documents') return null;
  return { label: legalTokenLabel(t, word.vocabulary, token), tone: legalTokenChip(token) };
}

function verbsOf(
  typeId: CaseTypeId,
  item: GenericArtifactItemWire,
  session: Session,
  change: (patch: Patch) => Promise<void>,
  t: TFunction,
): LegalRowVerb[] {
  switch (typeId) {
    case 'case_developments':
      if (tokenOf(item, 'kind') !== 'conflict') return [];
      return [
        {
          label: 'session.legal.resolve',
          hint: 'session.legal.resolveHint',
          takesAway: true,
          run: () => change({ dismissed: true }),
        },
      ];
    case 'case_documents':
      if (['', 'received'].includes(tokenOf(item, 'status'))) return [];
      return [
        {
          label: 'session.legal.markReceived',
          takesAway: true,
          run: () => change({ fields: { status: 'received' } }),
        },
      ];
    case 'open_questions':
      return [
        {
          label: 'session.legal.close',
          hint: 'session.legal.closeHint',
          takesAway: true,
          run: () => change({ dismissed: true }),
        },
      ];
    case 'case_deadlines': {
      if (!item.reviewed) {
        return [
          {
            label: 'session.legal.confirm',
            hint: 'session.legal.confirmHint',
            run: () => change({ reviewed: true }),
          },
        ];
      }
      const date = icsDateOf(item.fields.date);
      return [
        {
          label: 'session.legal.unconfirm',
          hint: 'session.legal.unconfirmHint',
          isQuiet: true,
          run: () => change({ reviewed: false }),
        },
        ...(date
          ? [
              {
                label: 'session.legal.addToCalendar',
                isQuiet: true,
                run: () => saveDeadline(date, item, session, t),
              } as const,
            ]
          : []),
      ];
    }
    default:
      return [];
  }
}

/** Asks where the calendar file goes. */
function saveDeadline(
  date: string,
  { id, fields }: GenericArtifactItemWire,
  session: Session,
  t: TFunction,
): Promise<unknown> {
  const fromMeeting = t('session.legal.icsFromMeeting', { title: session.title });
  const ics = buildDeadlineIcs({
    date,
    summary: fields.description ?? '',
    description: [fields.basis, fromMeeting].filter(Boolean).join(' — '),
    uid: `orbelo-${session.id}-case-deadline-${id}`,
    nowIso: new Date().toISOString(),
  });
  const suggestedName = (fields.description ?? 'frist').slice(0, MOST_NAME);
  return invoke('session:exportIcs', { ics, suggestedName });
}
