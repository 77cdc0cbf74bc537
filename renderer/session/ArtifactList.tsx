import type { GenericArtifactItemWire } from '../../shared/records';
import type { ArtifactType } from '../data/artifactTypes';
import { ArtifactFields } from '../parts/ArtifactFields';
import styles from './artifacts.module.css';

export function ArtifactList({
  type,
  items,
}: {
  type: ArtifactType;
  items: Pick<GenericArtifactItemWire, 'id' | 'fields'>[];
}) {
  return (
    <ul className={styles.list}>
      {items.map(({ id, fields }) => (
        <li key={id}>
          <ArtifactFields type={type} fields={fields} />
        </li>
      ))}
    </ul>
  );
}
