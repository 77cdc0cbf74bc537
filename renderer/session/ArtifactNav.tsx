import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { artifactTypeName, useArtifactTypes } from '../data/artifactTypes';
import styles from './artifacts.module.css';
import { furtherTypeIds } from './overviewBody';

/** The contents of a reading. Without `onNavigate` an entry leads to its section on the page. */
export function ArtifactNav({
  artifactTypeIds,
  onNavigate = showSection,
  variant,
}: {
  artifactTypeIds: string[];
  onNavigate?: (artifactTypeId: string) => void;
  variant: 'default' | 'sidebar';
}) {
  const { t } = useTranslation();
  const titleId = useId();
  const types = useArtifactTypes();
  const entries = furtherTypeIds(artifactTypeIds).map((id) => [id, artifactTypeName(id, types, t)]);
  if (artifactTypeIds.includes('summary')) {
    entries.unshift(['summary', t('study.materials.summary')]);
  }
  if (entries.length === 0) return null;
  return (
    <nav
      className={styles.contents}
      data-variant={variant}
      aria-labelledby={variant === 'default' ? titleId : undefined}
    >
      {variant === 'default' && <h2 id={titleId}>{t('session.readings.contents')}</h2>}
      {entries.map(([id = '', name]) => (
        <NavItem key={id} label={name ?? id} onClick={() => onNavigate(id)} />
      ))}
    </nav>
  );
}

export function NavItem({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <button type="button" onClick={onClick}>
      {label}
    </button>
  );
}

function showSection(artifactTypeId: string): void {
  const section = document.getElementById(`artifact-${artifactTypeId}`);
  if (!section) return;
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
  section.scrollIntoView({ block: 'start', behavior: isStill ? 'auto' : 'smooth' });
  // The keyboard goes on from there.
  const heading = section.querySelector('h2');
  if (!heading) return;
  heading.tabIndex = -1;
  heading.focus({ preventScroll: true });
}
