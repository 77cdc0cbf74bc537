import { codeOf } from '../../shared/failures';
import { FailureSentence, type ShownFailure } from './FailureSentence';
import { LanguageModelDownload, SpeechModelDownload } from './ModelDownload';

/**
 * Any failure, as people read it: what happened, in a sentence, and the download of the model when one
 * was missing. `onSolved` is called once the model is there.
 */
export function FailureLine({ onSolved, ...failure }: ShownFailure & { onSolved?: () => void }) {
  const code = codeOf(failure.of);
  return (
    <FailureSentence {...failure}>
      {(code === 'speech-model-missing' || code === 'speech-model-damaged') && (
        <SpeechModelDownload onReady={onSolved} />
      )}
      {code === 'llm-model-missing' && <LanguageModelDownload onReady={onSolved} />}
    </FailureSentence>
  );
}
