import { useTranslation } from 'react-i18next';
import type { ArtifactType } from '../../../shared/artifactTypes';
import type { CardSource as Source } from '../../../shared/cardSources';
import type { GenericArtifactItemWire } from '../../../shared/records';
import { normaliseLabel } from '../../../shared/words';
import { CardSource } from '../../study/cards/CardSource';
import { Icon } from '../../ui/Icon';
import styles from './glossary.module.css';
import { type ChipsByNorm, type RelationChip, textOfChip } from './relationChips';

const FLASH_MS = 1600;

/** Terms with what they mean, each with the ways to its neighbours. */
export function DefinitionGlossary({
  type,
  items,
  sessionId,
  resolveSource,
  chipsByNorm,
}: {
  type: Pick<ArtifactType, 'id' | 'fields' | 'color'>;
  items: GenericArtifactItemWire[];
  sessionId: string;
  resolveSource: (sources?: string[]) => Source;
  chipsByNorm: ChipsByNorm;
}) {
  const { t } = useTranslation();
  const [head, ...body] = type.fields.map(({ key }) => key);
  return (
    <div className={styles.glossary}>
      {items.map(({ id, fields, sources }) => {
        const title = fields[head!] ?? '';
        const norm = normaliseLabel(title);
        const chips = chipsByNorm.get(norm) ?? [];
        return (
          <article key={id} id={anchorOf(type.id, norm)} className={styles.term}>
            <h3 tabIndex={-1}>
              <span className="pen" data-color={type.color} />
              {title}
            </h3>
            {body.map((key) => fields[key] && <p key={key}>{fields[key]}</p>)}
            {chips.length > 0 && (
              <div className={styles.relations}>
                {chips.map((chip) => (
                  <button type="button" key={JSON.stringify(chip)} onClick={() => showTerm(chip)}>
                    {t(textOfChip(chip), { term: chip.targetLabel })}
                    <Icon name="arrow-right" />
                  </button>
                ))}
              </div>
            )}
            <div className={styles.source}>
              <CardSource sessionId={sessionId} {...resolveSource(sources)} />
            </div>
          </article>
        );
      })}
    </div>
  );
}

function anchorOf(typeId: string, norm: string): string {
  return `glossary-${typeId}-${norm.replaceAll(' ', '-')}`;
}

/** Brings the term into view, and the keyboard to it. */
function showTerm({ targetTypeId, targetNorm }: RelationChip): void {
  const term = document.getElementById(anchorOf(targetTypeId, targetNorm));
  if (!term) return;
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
  term.scrollIntoView({ block: 'center', behavior: isStill ? 'auto' : 'smooth' });
  term.querySelector('h3')?.focus({ preventScroll: true });
  term.dataset.flash = 'true';
  setTimeout(() => delete term.dataset.flash, FLASH_MS);
}
