import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { artifactTypeName } from '../data/artifactTypes';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { ArtifactList } from './ArtifactList';
import styles from './artifacts.module.css';
import { FlashcardGrid } from './FlashcardGrid';
import { RegenButton } from './RegenButton';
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

function ArtifactSection({
  typeId,
  sessionId,
  generic,
  resolveSource,
}: {
  typeId: string;
  sessionId: string;
  generic: GenericArtifacts;
  resolveSource: ReturnType<typeof useCardSourceResolver>;
}) {
  const { t } = useTranslation();
  const titleId = useId();
  const { types, generating, regenerate } = generic;
  const type = types.find(({ id }) => id === typeId);
  if (!type) return null;
  const items = generic.items[typeId];
  const failure = generic.failures[typeId];
  const isBusy = generating === typeId;
  return (
    <section
      id={`artifact-${typeId}`}
      className={styles.section}
      aria-labelledby={titleId}
      aria-busy={isBusy}
    >
      <TextHead
        id={titleId}
        title={artifactTypeName(typeId, types, t)}
        count={items?.length || undefined}
      >
        {Boolean(items?.length) && (
          <RegenButton
            busy={generating !== null}
            hasItems
            onClick={() => void regenerate(typeId)}
          />
        )}
      </TextHead>
      {failure && !isBusy && <FailureLine of={failure} />}
      {items?.length === 0 || items === null ? (
        <div className={styles.missing}>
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
        (type.render === 'flashcards' ? (
          <FlashcardGrid {...{ items, sessionId, resolveSource }} />
        ) : (
          <ArtifactList type={type} items={items} />
        ))
      )}
    </section>
  );
}
