import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { failure } from '../../shared/failures';
import { invoke } from '../data/bridge';
import { FailureLine } from '../parts/FailureLine';
import { ToolRow } from '../parts/ToolRow';

const MOST_TITLE = 256;
const MOST_TEXT = 200_000;

/** Asks where the document goes, and leaves it there as a Word file. */
export async function exportWord(title: string, markdown: string, suggestedName = title) {
  if (markdown.length > MOST_TEXT) throw failure('document-too-long');
  return invoke('session:exportWord', {
    markdown,
    title: title.slice(0, MOST_TITLE),
    suggestedName: suggestedName.slice(0, MOST_TITLE),
  });
}

export function WordExportButton({
  title,
  getMarkdown,
}: {
  title: string;
  getMarkdown: () => string;
}) {
  const { t } = useTranslation();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<unknown>(null);
  const save = async () => {
    setIsBusy(true);
    setError(null);
    await exportWord(title, getMarkdown()).catch(setError);
    setIsBusy(false);
  };
  return (
    <>
      <ToolRow
        icon="file-text"
        title={t('session.export.wordTooltip')}
        isBusy={isBusy}
        onClick={() => void save()}
      >
        {t(isBusy ? 'session.export.wordSaving' : 'session.export.word')}
      </ToolRow>
      {Boolean(error) && <FailureLine of={error} />}
    </>
  );
}
