import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { RelationTypeWire } from '../../shared/records';
import { invoke } from '../data/bridge';
import { askToDelete } from '../data/confirmations';
import { useNavigate } from '../data/navigation';
import { nothing } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import directory from './directory.module.css';
import { RelationTypeEditor } from './relations/RelationTypeEditor';
import { refreshRelationTypes, shownType } from './relations/relationTypes';
import styles from './relations/relationTypes.module.css';

/** The ways in which people, organisations and projects can be linked. */
export function RelationTypesPage() {
  const { t } = useTranslation();
  const { openSettings } = useNavigate();
  const { value: types, error, readAgain } = useLoaded('types', refreshRelationTypes, nothing);
  const [editing, setEditing] = useState<'new' | RelationTypeWire | null>(null);
  const [failure, setFailure] = useState<unknown>(null);

  const remove = async ({ id, name }: RelationTypeWire) => {
    if (!(await askToDelete(t('relations.types.confirmDelete', { name })))) return;
    setFailure(null);
    try {
      await invoke('relationTypes:delete', { id });
      await readAgain();
    } catch (error) {
      setFailure(error);
    }
  };

  return (
    <div className="page">
      <button type="button" className={directory.back} onClick={openSettings}>
        {t('relations.types.backToSettings')}
      </button>
      <header className={cn(directory.pageHead, styles.head)}>
        <h1>
          {t('nav.relationTypes')} <span className={directory.count}>{types?.length ?? 0}</span>
        </h1>
        <Button onClick={() => setEditing('new')}>{t('relations.types.newType')}</Button>
      </header>
      <p className={styles.intro}>{t('relations.types.intro')}</p>
      {Boolean(failure ?? error) && <FailureLine of={failure ?? error} />}
      {!types && !error && <p className="field-help page-loading">{t('common.loading')}</p>}
      <ul className={styles.types}>
        {types?.map(shownType).map((type) => (
          <TypeRow
            key={type.id}
            type={type}
            onEdit={() => setEditing(type)}
            onDelete={() => void remove(type)}
          />
        ))}
      </ul>
      {editing && (
        <RelationTypeEditor
          existing={editing === 'new' ? undefined : editing}
          onClose={() => setEditing(null)}
          onSaved={async () => {
            setEditing(null);
            await readAgain();
          }}
        />
      )}
    </div>
  );
}

function TypeRow({
  type: { id, name, color, aKind, bKind, symmetric, builtin, forwardVerb, inverseVerb, ...type },
  onEdit,
  onDelete,
}: {
  type: RelationTypeWire;
  onEdit: () => void;
  onDelete: () => void;
}) {
  const { t } = useTranslation();
  return (
    <li className={`hue-${color}`}>
      <span className="pen" />
      <div>
        <p className={styles.name}>
          <b>{name}</b>
          <code>{id}</code>
          {builtin && <span className="tag">{t('relations.types.builtin')}</span>}
        </p>
        <p>
          {forwardVerb} / {inverseVerb}
        </p>
        {type.description && <p>{type.description}</p>}
        {type.properties.length > 0 && (
          <p className={styles.asks}>
            {type.properties.map(({ key, label, type }) => (
              <span key={key} className="tag">
                {label} · {t(`relations.typeEditor.fieldType.${type}`)}
              </span>
            ))}
          </p>
        )}
      </div>
      <span className={styles.kinds}>
        {t(`nav.${aKind}`)} {symmetric ? '↔' : '→'} {t(`nav.${bKind}`)}
      </span>
      <span className={styles.tools}>
        <Button
          variant="ghost"
          size="xs"
          aria-label={`${t('common.edit')}: ${name}`}
          onClick={onEdit}
        >
          {t('common.edit')}
        </Button>
        {!builtin && (
          <Button
            variant="ghost"
            size="xs"
            className={styles.delete}
            aria-label={`${t('common.delete')}: ${name}`}
            onClick={onDelete}
          >
            {t('common.delete')}
          </Button>
        )}
      </span>
    </li>
  );
}
