import { useTranslation } from 'react-i18next';
import type { GenericArtifactItemWire } from '../../shared/records';
import { type ArtifactType, artifactFieldLabel } from '../data/artifactTypes';
import styles from './artifacts.module.css';

/** Items as a list: the first field leads, the others follow with their names. */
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

export function ArtifactFields({
  type: { id, fields: columns },
  fields,
}: {
  type: Pick<ArtifactType, 'id' | 'fields'>;
  fields: Record<string, string>;
}) {
  const { t } = useTranslation();
  const [head, ...others] = columns;
  return (
    <div className={styles.fields}>
      {head && <b>{fields[head.key]}</b>}
      {others
        .filter(({ key }) => fields[key])
        .map((field) => (
          <p key={field.key}>
            <span>{artifactFieldLabel(id, field, t)}: </span>
            {fields[field.key]}
          </p>
        ))}
    </div>
  );
}
