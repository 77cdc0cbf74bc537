import { useTranslation } from 'react-i18next';
import { type ArtifactType, artifactFieldLabel } from '../data/artifactTypes';
import styles from './ArtifactFields.module.css';

/** One item: its first field leads, the others follow with their names. */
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
