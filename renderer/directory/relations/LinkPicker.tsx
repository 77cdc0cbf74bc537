import { type FormEvent, type KeyboardEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ENTITY_KINDS } from '../../../shared/choices';
import type { RelationProperties } from '../../../shared/relations';
import { invoke } from '../../data/bridge';
import { nothing } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../../ui/Dialog';
import { Label, SearchInput } from '../../ui/fields';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/Select';
import { canRelate } from '../entityDrag';
import { type DirectoryEntry, type EntityRef, listEntries, matches } from '../entries';
import { Face } from '../Portrait';
import { RelationPropertyForm } from './RelationPropertyForm';
import styles from './relations.module.css';
import { typesForPair, useRelationTypes } from './relationTypes';

const MOST_CANDIDATES = 60;

/** Links a record to another, which is chosen first unless it is `preselected`. */
export function LinkPicker({
  self,
  preselected,
  onLinked,
  onClose,
}: {
  self: EntityRef;
  preselected?: EntityRef;
  /** Awaited after the link was made, before the dialog closes. */
  onLinked: () => Promise<void>;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const [query, setQuery] = useState('');
  const [other, setOther] = useState(preselected);
  // The dialog itself focuses what it first shows; from then on each step takes the focus over.
  const [isBack, setIsBack] = useState(false);
  const chooseAnother = () => {
    setOther(undefined);
    setIsBack(true);
  };
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('link.title', { name: self.name })}</DialogTitle>
        </DialogHeader>
        {other ? (
          <LinkForm
            self={self}
            other={other}
            onChangeOther={preselected ? undefined : chooseAnother}
            onLinked={onLinked}
            onClose={onClose}
          />
        ) : (
          <Candidates
            self={self}
            isBack={isBack}
            query={query}
            onQuery={setQuery}
            onChoose={setOther}
          />
        )}
      </DialogContent>
    </Dialog>
  );
}

function Candidates({
  self,
  isBack,
  query,
  onQuery,
  onChoose,
}: {
  self: EntityRef;
  isBack: boolean;
  query: string;
  onQuery: (query: string) => void;
  onChoose: (chosen: EntityRef) => void;
}) {
  const { t } = useTranslation();
  const [at, setAt] = useState(0);
  const found = useLinkCandidates(self)
    .filter((one) => matches(one, query))
    .slice(0, MOST_CANDIDATES);
  const onKeyDown = (event: KeyboardEvent) => {
    const chosen = found[at];
    if (event.key === 'Enter' && chosen) onChoose(chosen);
    else if (event.key === 'ArrowDown') setAt(Math.min(at + 1, found.length - 1));
    else if (event.key === 'ArrowUp') setAt(Math.max(at - 1, 0));
    else return;
    event.preventDefault();
  };
  return (
    <>
      <SearchInput
        autoFocus={isBack}
        className={styles.search}
        label={t('link.searchPlaceholder')}
        value={query}
        onChange={({ target }) => {
          onQuery(target.value);
          setAt(0);
        }}
        onKeyDown={onKeyDown}
      />
      <ul className={styles.candidates}>
        {found.map((one, index) => (
          <li key={`${one.kind} ${one.id}`}>
            <button
              type="button"
              ref={index === at ? showRow : undefined}
              data-chosen={index === at || undefined}
              onPointerMove={() => setAt(index)}
              onClick={() => onChoose(one)}
            >
              <Face {...one} />
              <span>{one.name}</span>
              <small>{t(`nav.${one.kind}`)}</small>
            </button>
          </li>
        ))}
        {found.length === 0 && (
          <li className="field-help">
            <span className="sentence">{t('link.noMatches')}</span>
          </li>
        )}
      </ul>
    </>
  );
}

function showRow(row: HTMLElement | null): void {
  row?.scrollIntoView({ block: 'nearest' });
}

/** Everybody and everything else in the directory. */
function useLinkCandidates(self: EntityRef): DirectoryEntry[] {
  const { value: entries = [] } = useLoaded(
    'directory',
    async () => (await Promise.all(ENTITY_KINDS.map(listEntries))).flat(),
    nothing,
  );
  return entries.filter((entry) => canRelate(self, entry));
}

function LinkForm({
  self,
  other,
  onChangeOther,
  onLinked,
  onClose,
}: {
  self: EntityRef;
  other: EntityRef;
  onChangeOther?: () => void;
  onLinked: () => Promise<void>;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const types = typesForPair(useRelationTypes().types, self.kind, other.kind);
  const [typeId, setTypeId] = useState<string | null>(null);
  const [properties, setProperties] = useState<RelationProperties>({});
  const [isLinking, setIsLinking] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);
  const type = types.find(({ id }) => id === typeId) ?? types[0];

  const link = async (event: FormEvent) => {
    event.preventDefault();
    if (!type || isLinking) return;
    setIsLinking(true);
    setFailure(null);
    try {
      // The store turns the two round when the type reads the other way.
      await invoke('relations:create', {
        type: type.id,
        ...{ aKind: self.kind, aId: self.id, bKind: other.kind, bId: other.id },
        properties,
      });
      await onLinked();
      onClose();
    } catch (error) {
      setFailure(error);
      setIsLinking(false);
    }
  };

  return (
    <form className={styles.form} onSubmit={link}>
      <p className={styles.pair}>
        {self.name} <span>→</span> <Face kind={other.kind} name={other.name} />
        {other.name}
        {onChangeOther && (
          <Button variant="ghost" size="xs" onClick={onChangeOther}>
            <span className="sentence">{t('link.change')}</span>
          </Button>
        )}
      </p>
      {type ? (
        <>
          <div className="field">
            <Label id="relation-type">{t('link.relationType')}</Label>
            <Select
              value={type.id}
              onValueChange={(id) => {
                setTypeId(id);
                setProperties({});
              }}
            >
              <SelectTrigger
                aria-labelledby="relation-type"
                autoFocus={onChangeOther !== undefined}
              >
                <SelectValue />
              </SelectTrigger>
              <SelectContent position="popper">
                {types.map(({ id, name, forwardVerb, inverseVerb }) => (
                  <SelectItem key={id} value={id}>
                    {name} ({forwardVerb} / {inverseVerb})
                  </SelectItem>
                ))}
              </SelectContent>
            </Select>
            {type.description && <p className="field-help">{type.description}</p>}
          </div>
          {type.properties.length > 0 && (
            <RelationPropertyForm
              fields={type.properties}
              values={properties}
              onChange={setProperties}
            />
          )}
        </>
      ) : (
        <p className="field-help">
          {t('link.noTypeDefined', {
            self: t(`nav.${self.kind}`),
            other: t(`nav.${other.kind}`),
          })}
        </p>
      )}
      {Boolean(failure) && <FailureLine of={failure} />}
      <DialogFooter>
        <Button variant="ghost" onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button type="submit" variant="primary" disabled={!type || isLinking}>
          {t(isLinking ? 'link.linking' : 'link.link')}
        </Button>
      </DialogFooter>
    </form>
  );
}
