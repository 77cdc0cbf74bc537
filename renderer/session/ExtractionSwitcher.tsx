import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import type { ExtractionMetaWire, LensWire } from '../../shared/records';
import type { Session } from '../../shared/session';
import { withActiveJob } from '../data/activeJobsBus';
import { invoke } from '../data/bridge';
import { lensName, useLenses } from '../data/lenses';
import { oneSession, sessionsBus } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuTrigger,
} from '../ui/DropdownMenu';
import { Icon } from '../ui/Icon';
import styles from './ExtractionSwitcher.module.css';
import { ofReading, PRIMARY, type SessionPageState } from './page';

/** Which reading of the session the page shows, and the way to further ones. */
export function ExtractionSwitcher({
  session: { id: sessionId, title },
  art,
  genLang,
}: {
  session: Session;
  art: SessionPageState;
  genLang: string | undefined;
}) {
  const { t } = useTranslation();
  const { extractions, currentExtractionId, setCurrentExtractionId } = art;
  const lenses = useLenses();
  const primary = extractions.find(({ id }) => id === PRIMARY);
  const primaryLens = lenses.find(({ id }) => id === primary?.lensId);
  const { value: config } = useLoaded(
    sessionId,
    () => invoke('folders:lensConfig', { sessionId }),
    oneSession(sessionId),
  );
  const { value: isComplete = true } = useLoaded(
    `${sessionId} ${primaryLens?.id}`,
    () => lensArtifactsPresent(sessionId, PRIMARY, primaryLens?.artifactTypeIds ?? []),
    oneSession(sessionId),
  );
  const [busy, setBusy] = useState<{ with: 'new' | 'type' | 'parts'; lensId: string } | null>(null);
  const [error, setError] = useState<string | null>(null);
  if (extractions.length === 0) return null;

  const nameOf = (lensId: string) => lensName(lensId, lenses, t);
  const language = genLang && { outputLanguage: genLang };
  const attempt = async (next: typeof busy, operation: () => Promise<unknown>) => {
    setError(null);
    setBusy(next);
    try {
      await operation();
    } catch (failure) {
      setError(messageOf(failure));
    } finally {
      setBusy(null);
      sessionsBus.emit(sessionId);
    }
  };
  const createReading = (lensId: string) =>
    attempt({ with: 'new', lensId }, async () => {
      const reply = await withActiveJob(
        { sessionId, sessionTitle: title, labelKey: 'jobs.label.artifact' },
        () => invoke('extractions:create', { sessionId, lensId, ...language }),
      );
      setCurrentExtractionId(reply.extraction.id);
    });
  const setPrimaryLens = (lensId: string) => {
    if (lensId === primary?.lensId) return;
    void attempt({ with: 'type', lensId }, () =>
      invoke('extractions:setLens', { sessionId, extractionId: PRIMARY, lensId }),
    );
  };
  const extractPrimary = (lensId: string) =>
    attempt({ with: 'parts', lensId }, () =>
      withActiveJob({ sessionId, sessionTitle: title, labelKey: 'jobs.label.artifact' }, () =>
        invoke('extractions:run', { sessionId, extractionId: PRIMARY, lensId, ...language }),
      ),
    );

  return (
    <section className={styles.readings}>
      <span>{t('session.readings.label')}</span>
      <div className="segmented">
        {extractions.map(({ id, label, lensId }: ExtractionMetaWire) => (
          <button
            type="button"
            key={id}
            aria-pressed={id === currentExtractionId}
            onClick={() => setCurrentExtractionId(id)}
          >
            {label || nameOf(lensId)}
          </button>
        ))}
      </div>
      <LensMenu
        lenses={lenses.filter(({ id }) => config?.allowedLensIds.includes(id) ?? true)}
        label={
          busy?.with === 'new'
            ? t('session.readings.running', { lens: nameOf(busy.lensId) })
            : t('session.readings.new')
        }
        nameOf={nameOf}
        disabled={busy !== null}
        onChoose={(id) => void createReading(id)}
      />
      {currentExtractionId === PRIMARY && primaryLens && (
        <>
          <span>{t('session.readings.type')}</span>
          <LensMenu
            lenses={lenses}
            label={nameOf(primaryLens.id)}
            current={primaryLens.id}
            nameOf={nameOf}
            disabled={busy !== null}
            onChoose={setPrimaryLens}
          />
          {!isComplete && (
            <Button
              variant="neutral"
              size="sm"
              disabled={busy !== null}
              onClick={() => void extractPrimary(primaryLens.id)}
            >
              {t(
                busy?.with === 'parts' ? 'session.readings.extracting' : 'session.readings.extract',
                {
                  lens: nameOf(primaryLens.id),
                },
              )}
            </Button>
          )}
        </>
      )}
      {error && <FailureLine of={error} />}
    </section>
  );
}

function LensMenu({
  lenses,
  label,
  current,
  nameOf,
  disabled,
  onChoose,
}: {
  lenses: LensWire[];
  label: string;
  current?: string;
  nameOf: (lensId: string) => string;
  disabled: boolean;
  onChoose: (lensId: string) => void;
}) {
  const { t } = useTranslation();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="neutral" size="sm" disabled={disabled}>
          {label}
          <Icon name="chevron-down" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        {lenses.length === 0 && (
          <DropdownMenuLabel>{t('session.readings.noLenses')}</DropdownMenuLabel>
        )}
        {lenses.map(({ id }) => (
          <DropdownMenuItem key={id} onSelect={() => onChoose(id)}>
            {id === current ? <b>{nameOf(id)}</b> : nameOf(id)}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** Whether every part that the lens asks for has been written. Mentions belong to the session. */
export async function lensArtifactsPresent(
  sessionId: string,
  extractionId: string,
  artifactTypeIds: string[],
): Promise<boolean> {
  const reading = { sessionId, ...ofReading(extractionId) };
  for (const id of artifactTypeIds) {
    if (id === 'mentions') continue;
    if (!(await readPart(id, reading).catch(() => null))) return false;
  }
  return true;
}

async function readPart(id: string, reading: { sessionId: string; extractionId?: string }) {
  if (id === 'summary') return (await invoke('summary:get', reading)).text;
  if (id === 'tasks') return (await invoke('tasks:get', reading)).tasks;
  if (id === 'decisions') return (await invoke('decisions:get', reading)).decisions;
  return (await invoke('artifact:get', { ...reading, artifactTypeId: id })).artifact;
}
