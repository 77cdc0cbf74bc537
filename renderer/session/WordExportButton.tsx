import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { FailureLine } from '../parts/FailureLine';
import { ToolRow } from '../parts/ToolRow';

const MOST_TITLE = 256;

/** Asks where the minutes go, and leaves them there as a Word file. */
export function exportWord(title: string, markdown: string) {
  const name = title.slice(0, MOST_TITLE);
  return invoke('session:exportWord', { markdown, title: name, suggestedName: name });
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
  const [failure, setFailure] = useState<unknown>(null);
  const save = async () => {
    setIsBusy(true);
    setFailure(null);
    await exportWord(title, getMarkdown()).catch(setFailure);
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
      {Boolean(failure) && <FailureLine of={failure} />}
    </>
  );
}
