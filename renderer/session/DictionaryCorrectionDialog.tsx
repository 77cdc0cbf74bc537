import { useTranslation } from 'react-i18next';
import { wordRegex } from '../../shared/words';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../ui/Dialog';
import { CheckRow, Input, Label } from '../ui/fields';
import styles from './DictionaryCorrectionDialog.module.css';
import type { SimilarWord } from './misheardWords';
import { type CorrectionInput, useDictionaryCorrection } from './useDictionaryCorrection';

/** Puts one misheard word right everywhere in a meeting, and in those to come. */
export function DictionaryCorrectionDialog(props: CorrectionInput) {
  const { t } = useTranslation();
  const correction = useDictionaryCorrection(props);
  const { misheard, correct, counts, similar, isReviewing, matchingUtterances, isBusy } =
    correction;
  return (
    <Dialog open onOpenChange={(open) => !open && props.onClose()}>
      <DialogContent aria-describedby={undefined} className={styles.dialog}>
        <DialogHeader>
          <DialogTitle>{t('dictionary.correct.title')}</DialogTitle>
        </DialogHeader>
        <form
          id="correct-word"
          className={styles.words}
          onSubmit={(event) => {
            event.preventDefault();
            void correction.applyAll();
          }}
        >
          <Label>
            {t('dictionary.correct.misheardWord')}
            <Input
              value={correction.misheardField}
              maxLength={128}
              placeholder={t('dictionary.correct.misheardPlaceholder')}
              onChange={({ target }) => correction.setMisheardField(target.value)}
            />
          </Label>
          <Label>
            {t('dictionary.correct.correctWord')}
            <Input
              value={correction.correctField}
              maxLength={128}
              placeholder={t('dictionary.correct.correctPlaceholder')}
              onChange={({ target }) => correction.setCorrectField(target.value)}
            />
          </Label>
        </form>

        {misheard && (
          <p className={styles.found}>
            {t('dictionary.correct.foundPrefix')}{' '}
            {counts.map(({ where, count }, index) => (
              <span key={where}>
                {index > 0 && ' · '}
                <b>{count}</b> {t(`dictionary.correct.${where}`)}
              </span>
            ))}
          </p>
        )}
        {similar.length > 0 && (
          <SimilarVariants
            similar={similar}
            correct={correct}
            checkedSimilar={correction.checkedSimilar}
            setCheckedSimilar={correction.setCheckedSimilar}
          />
        )}
        <CheckRow
          className={styles.save}
          checked={correction.savesToDictionary}
          onChange={({ target }) => correction.setSavesToDictionary(target.checked)}
        >
          {t('dictionary.correct.saveToDictionary')}
        </CheckRow>
        {isReviewing && (
          <ul className={styles.occurrences}>
            {matchingUtterances.map((utterance) => (
              <li key={utterance.id}>
                <p>
                  <Marked text={utterance.text} word={misheard} />
                </p>
                <Button
                  variant="neutral"
                  size="xs"
                  disabled={isBusy || !correct}
                  onClick={() => void correction.applyToUtterance(utterance)}
                >
                  <span className="sentence">{t('dictionary.correct.fix')}</span>
                </Button>
              </li>
            ))}
          </ul>
        )}
        {correction.error && <FailureLine of={correction.error} />}

        <DialogFooter>
          <Button
            variant="ghost"
            className={styles.review}
            disabled={matchingUtterances.length === 0}
            onClick={() => correction.setIsReviewing(!isReviewing)}
          >
            <span className="sentence">
              {t(
                isReviewing
                  ? 'dictionary.correct.hideOccurrences'
                  : 'dictionary.correct.reviewOneByOne',
              )}
            </span>
          </Button>
          <Button variant="ghost" onClick={props.onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            type="submit"
            form="correct-word"
            variant="primary"
            disabled={!correction.canApplyAll}
          >
            <span className="sentence">
              {t(isBusy ? 'dictionary.correct.applying' : 'dictionary.correct.replaceAll')}
            </span>
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

function SimilarVariants({
  similar,
  correct,
  checkedSimilar,
  setCheckedSimilar,
}: {
  similar: SimilarWord[];
  correct: string;
  checkedSimilar: ReadonlySet<string>;
  setCheckedSimilar: (words: ReadonlySet<string>) => void;
}) {
  const { t } = useTranslation();
  return (
    <fieldset className={styles.similar}>
      <legend>
        {t('dictionary.correct.similarPrefix')} <b>{correct || '…'}</b>
        {t('dictionary.correct.similarSuffix')}
      </legend>
      {similar.map(({ word, count }) => (
        <CheckRow
          key={word}
          checked={checkedSimilar.has(word)}
          onChange={({ target }) => {
            const next = new Set(checkedSimilar);
            if (target.checked) next.add(word);
            else next.delete(word);
            setCheckedSimilar(next);
          }}
        >
          {word} ×{count}
        </CheckRow>
      ))}
    </fieldset>
  );
}

function Marked({ text, word }: { text: string; word: string }) {
  const found = [...text.matchAll(wordRegex(word))];
  let from = 0;
  const pieces = found.map((match) => {
    const before = text.slice(from, match.index);
    from = match.index + match[0].length;
    return (
      <span key={match.index}>
        {before}
        <mark>{match[0]}</mark>
      </span>
    );
  });
  return (
    <>
      {pieces}
      {text.slice(from)}
    </>
  );
}
