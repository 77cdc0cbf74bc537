import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { audienceFor } from '../../../shared/audience';
import { artifactTypeName, useArtifactTypes } from '../../data/artifactTypes';
import { rereadSettings, useSettings } from '../../data/settings';
import { FailureLine } from '../../parts/FailureLine';
import { ToolRow } from '../../parts/ToolRow';
import {
  DropdownMenu,
  DropdownMenuCheckItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../ui/DropdownMenu';
import { exportWord } from '../WordExportButton';
import { visibleRows } from './caseTypes';
import styles from './legal.module.css';
import { buildLegalExport, type LegalExportInput, type LegalExportMode } from './legalExport';

/** Saves the case as a Word document: for the firm, for the client, or all of it with the transcript. */
export function LegalWordSplit({
  isLoading,
  unreadable,
  ...input
}: LegalExportInput & {
  isLoading: boolean;
  /** Why a part can't be read: without it the document would look whole and not be. */
  unreadable: string | undefined;
}) {
  const { t } = useTranslation();
  const types = useArtifactTypes();
  const { artifactAudience = {} } = useSettings();
  const [isOpen, setIsOpen] = useState(false);
  const [isChoosing, setIsChoosing] = useState(false);
  const [ticked, setTicked] = useState<string[]>([]);
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);

  const optional = [
    ...Object.keys(input.items).filter((id) => visibleRows(input.items[id])?.length),
    ...(input.tasks.length > 0 ? ['tasks'] : []),
  ].filter((id) => audienceFor(id, artifactAudience) === 'optional');

  const exportMode = async (mode: LegalExportMode, includeOptional: string[] = []) => {
    setIsOpen(false);
    setIsBusy(true);
    setFailure(null);
    try {
      if (unreadable) throw new Error(unreadable);
      // What may leave the firm is asked at this moment: without an answer nothing does.
      const { artifactAudience: audienceOverrides = {} } =
        mode === 'client' ? await rereadSettings() : {};
      const document = buildLegalExport(mode, { ...input, t, audienceOverrides, includeOptional });
      await exportWord(input.sessionTitle, document.markdown, document.suggestedName);
    } catch (failure) {
      setFailure(failure);
    }
    setIsBusy(false);
  };

  return (
    <>
      <div className={styles.split}>
        <ToolRow
          icon="file-text"
          title={t('session.legal.export.internal')}
          isBusy={isBusy}
          disabled={isLoading}
          onClick={() => void exportMode('internal')}
        >
          {t(isBusy ? 'session.export.wordSaving' : 'session.export.word')}
        </ToolRow>
        <DropdownMenu
          open={isOpen}
          onOpenChange={(isOpen) => {
            setIsOpen(isOpen);
            setIsChoosing(false);
          }}
        >
          <DropdownMenuTrigger asChild disabled={isBusy || isLoading}>
            <ToolRow
              icon="chevron-down"
              title={t('session.legal.export.button')}
              aria-label={t('session.legal.export.button')}
            />
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            {isChoosing ? (
              <>
                <DropdownMenuLabel>{t('session.legal.export.includeOptional')}</DropdownMenuLabel>
                {optional.map((id) => (
                  <DropdownMenuCheckItem
                    key={id}
                    checked={ticked.includes(id)}
                    onCheckedChange={(isTicked) =>
                      setTicked(isTicked ? [...ticked, id] : ticked.filter((other) => other !== id))
                    }
                  >
                    {id === 'tasks' ? t('session.tasks.title') : artifactTypeName(id, types, t)}
                  </DropdownMenuCheckItem>
                ))}
                <DropdownMenuSeparator />
                <DropdownMenuItem onSelect={() => void exportMode('client', ticked)}>
                  {t('session.legal.export.exportNow')}
                </DropdownMenuItem>
              </>
            ) : (
              <>
                <DropdownMenuItem onSelect={() => void exportMode('internal')}>
                  {t('session.legal.export.internal')}
                </DropdownMenuItem>
                <DropdownMenuItem
                  onSelect={(event) => {
                    if (optional.length === 0) return void exportMode('client');
                    event.preventDefault();
                    setIsChoosing(true);
                  }}
                >
                  {t('session.legal.export.client')}
                </DropdownMenuItem>
                <DropdownMenuItem onSelect={() => void exportMode('full')}>
                  {t('session.legal.export.full')}
                </DropdownMenuItem>
              </>
            )}
          </DropdownMenuContent>
        </DropdownMenu>
      </div>
      {Boolean(failure) && <FailureLine of={failure} />}
    </>
  );
}
