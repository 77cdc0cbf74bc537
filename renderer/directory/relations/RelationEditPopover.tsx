import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { EnrichedRelationWire } from '../../../shared/records';
import { invoke } from '../../data/bridge';
import { askToConfirm } from '../../data/confirmations';
import { formatDay } from '../../data/format';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../ui/Dialog';
import { RelationPropertyForm } from './RelationPropertyForm';
import styles from './relations.module.css';
import { useRelationTypes, verbsOf } from './relationTypes';

/** Changes what is known of a relation, or removes it. */
export function RelationEditPopover({
  edge,
  onChanged,
  onClose,
}: {
  edge: EnrichedRelationWire;
  /** Awaited after a change, before the dialog closes. */
  onChanged: () => Promise<void>;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { relation, otherName } = edge;
  const { types } = useRelationTypes();
  const type = types.find(({ id }) => id === relation.type);
  const { verb, inverse } = verbsOf(edge, type);
  const [properties, setProperties] = useState(relation.properties ?? {});
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);

  const run = async (change: () => Promise<unknown>) => {
    setIsBusy(true);
    setFailure(null);
    try {
      await change();
      await onChanged();
      onClose();
    } catch (error) {
      setFailure(error);
      setIsBusy(false);
    }
  };
  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!isBusy) void run(() => invoke('relations:update', { id: relation.id, properties }));
  };
  const unlink = async () => {
    const act = { text: t('relations.unlink'), variant: 'danger' } as const;
    const isSure = await askToConfirm(t('relations.confirmUnlink', { name: otherName }), act);
    if (isSure) await run(() => invoke('relations:delete', { id: relation.id }));
  };

  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <p data-slot="dialog-description">{t('relations.editRelation')}</p>
          <DialogTitle>
            {verb} — {otherName}
          </DialogTitle>
          {inverse && (
            <DialogDescription>{t('relations.inverse', { verb: inverse })}</DialogDescription>
          )}
        </DialogHeader>
        <form className={styles.form} onSubmit={save}>
          {type && type.properties.length > 0 ? (
            <RelationPropertyForm
              fields={type.properties}
              values={properties}
              onChange={setProperties}
            />
          ) : (
            <p className="field-help">{t('relations.noProperties')}</p>
          )}
          <SharedSessions edge={edge} />
          {Boolean(failure) && <FailureLine of={failure} />}
          <DialogFooter>
            <Button
              variant="danger"
              className={styles.unlink}
              disabled={isBusy}
              onClick={() => void unlink()}
            >
              {t('relations.unlink')}
            </Button>
            <Button variant="ghost" onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button type="submit" variant="primary" disabled={isBusy}>
              {t(isBusy ? 'common.saving' : 'common.save')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}

function SharedSessions({
  edge: { sharedSessions, firstSharedAt, lastSharedAt },
}: {
  edge: EnrichedRelationWire;
}) {
  const { t } = useTranslation();
  if (!sharedSessions) return null;
  return (
    <p className={styles.fromMeetings}>
      <b>{t('relations.fromMeetings')}</b>
      {t('relations.sharedSessions', { count: sharedSessions })}
      {firstSharedAt && ` ${t('relations.firstShared', { date: formatDay(firstSharedAt) })}`}
      {lastSharedAt &&
        lastSharedAt !== firstSharedAt &&
        t('relations.lastShared', { date: formatDay(lastSharedAt) })}
    </p>
  );
}
