import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import type { GenericArtifactItemWire } from '../../shared/records';
import { type ArtifactType, artifactTypeName } from '../data/artifactTypes';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { ArtifactList } from './ArtifactList';
import styles from './artifacts.module.css';
import { FlashcardGrid } from './FlashcardGrid';
import { RegenButton } from './RegenButton';
import sessionStyles from './session.module.css';
import { TextHead } from './TextHead';
import { useCardSourceResolver } from './useCardSourceResolver';
import type { GenericArtifacts } from './useGenericArtifacts';

/** What a lens asks for besides the summary, the tasks and the decisions: a section for each type. */
export function GenericArtifactsPanel({
  sessionId,
  transcript,
  generic,
}: {
  sessionId: string;
  transcript: TranscriptWire | null;
  generic: GenericArtifacts;
}) {
  const resolveSource = useCardSourceResolver(sessionId, transcript?.utterances);
  return generic.customTypeIds.map((id) => (
    <ArtifactSection key={id} typeId={id} {...{ sessionId, generic, resolveSource }} />
  ));
}

/** All items of one type, and the button that has them written. `children` draws them in a way of its own. */
export function ArtifactSection({
  typeId,
  sessionId,
  generic,
  resolveSource,
  hideTitle = false,
  children: draw,
}: {
  typeId: string;
  sessionId: string;
  generic: GenericArtifacts;
  resolveSource: ReturnType<typeof useCardSourceResolver>;
  /** Where the place on the page says what it is. */
  hideTitle?: boolean;
  children?: (type: ArtifactType, items: GenericArtifactItemWire[]) => ReactNode;
}) {
  const { t } = useTranslation();
  const { types, generating, regenerate } = generic;
  const type = types.find(({ id }) => id === typeId);
  if (!type) return null;
  const name = artifactTypeName(typeId, types, t);
  const items = generic.items[typeId];
  const failure = generic.failures[typeId];
  const isBusy = generating === typeId;
  return (
    <section
      id={`artifact-${typeId}`}
      className={styles.section}
      aria-label={name}
      aria-busy={isBusy}
    >
      {!hideTitle && (
        <TextHead title={name} count={items?.length || undefined}>
          {Boolean(items?.length) && (
            <RegenButton
              busy={generating !== null}
              hasItems
              onClick={() => void regenerate(typeId)}
            />
          )}
        </TextHead>
      )}
      {failure && !isBusy && <FailureLine of={failure} />}
      {items?.length === 0 || items === null ? (
        <div className={sessionStyles.missing}>
          <p>{type.description ?? t('session.card.notGenerated')}</p>
          <Button
            variant="neutral"
            size="sm"
            disabled={generating !== null}
            onClick={() => void regenerate(typeId)}
          >
            {t(isBusy ? 'session.readings.generating' : 'session.card.generate')}
          </Button>
        </div>
      ) : (
        items &&
        (draw?.(type, items) ??
          (type.render === 'flashcards' ? (
            <FlashcardGrid {...{ items, sessionId, resolveSource }} />
          ) : (
            <ArtifactList type={type} items={items} />
          )))
      )}
    </section>
  );
}
