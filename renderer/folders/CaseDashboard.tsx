import { useTranslation } from 'react-i18next';
import type { DashboardSection } from '../../shared/contracts/folders';
import { invoke } from '../data/bridge';
import { useNavigate } from '../data/navigation';
import { anySession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import {
  type LegalVocabulary,
  legalTokenChip,
  legalTokenLabel,
  tokenOf,
} from '../parts/legalTokens';
import { cn } from '../ui/cn';
import styles from './CaseDashboard.module.css';

interface RowStyle {
  title: string;
  date?: string;
  chip?: string;
  vocabulary?: LegalVocabulary;
}

/** Which fields of an item its row shows. */
const ROW_STYLE: Partial<Record<string, RowStyle>> = {
  deadlines: { title: 'description', date: 'date', chip: 'kind', vocabulary: 'deadlineKind' },
  documents: { title: 'item', chip: 'status', vocabulary: 'docStatus' },
  questions: { title: 'question' },
  developments: { title: 'statement', chip: 'kind', vocabulary: 'devKind' },
};
const PLAIN_ROW: RowStyle = { title: 'statement' };

/** What a legal case needs next, over all its meetings; nothing for other folders. */
export function CaseDashboard({ folderId }: { folderId: string }) {
  const { t } = useTranslation();
  const { value } = useLoaded(folderId, () => invoke('folder:dashboard', { folderId }), anySession);
  if (!value?.sections.length) return null;
  return (
    <section className={styles.case}>
      <h2 className="chapter">{t('folder.case.title')}</h2>
      <div className="spread">
        {value.sections.map((section) => (
          <Section key={section.id} {...section} />
        ))}
      </div>
    </section>
  );
}

function Section({ id, artifactTypeId, total, items }: DashboardSection) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const style = ROW_STYLE[id] ?? PLAIN_ROW;
  const name = t(`session.artifactTypes.${artifactTypeId}.name`, { defaultValue: artifactTypeId });
  return (
    <section>
      <h3>
        {t(`folder.case.${id}`, { defaultValue: name })} <small>{total}</small>
      </h3>
      {items.map((item) => {
        const { title, date = '', chip, vocabulary } = style;
        const token = chip ? tokenOf(item, chip) : '';
        return (
          <button
            type="button"
            key={item.key}
            className={styles.line}
            title={item.sessionTitle}
            onClick={() => openSession(item.sessionId)}
          >
            <span>
              {item.fields[date] && (
                <>
                  <b>{item.fields[date]}</b> —{' '}
                </>
              )}
              {item.fields[title]}
            </span>
            {token && vocabulary && (
              <span className={cn('word', legalTokenChip(token))}>
                {legalTokenLabel(t, vocabulary, token)}
              </span>
            )}
          </button>
        );
      })}
      {total > items.length && <p className={styles.more}>+{total - items.length}</p>}
    </section>
  );
}
