import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { formatSec } from '../data/format';
import { useSettings } from '../data/settings';
import { NeedsSpeechModel } from '../parts/ModelDownload';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Progress } from '../ui/messages';
import type { PipelineProps } from './page';
import { StopButton, TranscribeChoices } from './TranscribeControls';
import { TranscribeErrorBlock } from './TranscribeErrorBlock';
import styles from './TranscriptionBar.module.css';
import { assessTranscriptHealth, type TranscriptHealth } from './transcriptHealth';
import { usePhases } from './usePhases';

const SHOWN_CHARS = 80;
/** The last stretch of a recording is not always worth a segment. */
const NEAR_END_SEC = 0.5;

/** There whenever something is to be done about the transcript: none yet, half of one, a broken one. */
export function TranscriptionBar({
  session,
  art,
  actions,
  artifactTypeIds,
  hasBothTracks,
}: PipelineProps) {
  const { t } = useTranslation();
  const { phases, start } = usePhases(session, art, actions, artifactTypeIds);
  const { summarize = true } = useSettings().recordingAutoPipeline ?? {};
  const { transcript, transcribing, progress, liveText } = art;
  const checkpoint = leftOff(transcript);
  const health = useMemo(
    () => transcript && assessTranscriptHealth(transcript.utterances),
    [transcript],
  );
  const isBroken = !transcribing && health?.degraded;
  if (transcript && !transcribing && !checkpoint && !isBroken && !art.transcribeError) return null;

  const timesOf = ({ doneSec, totalSec }: { doneSec: number; totalSec: number }) => ({
    done: formatSec(doneSec),
    total: formatSec(totalSec),
  });
  const restart = () => void actions.transcribe({ restart: true });
  const begin = () => {
    // Where nothing has been read yet, that follows by itself, as it does after a recording.
    if (summarize && !art.summary && !art.tasks) start(0, phases.length - 1, false);
    else void actions.transcribe();
  };
  return (
    <section className={styles.bar}>
      {transcribing ? (
        <div className={styles.running}>
          <p role="status">
            <span className="sentence">
              {progress
                ? t('session.transcribe.inProgress', timesOf(progress))
                : t('session.transcribe.transcribing')}
            </span>
          </p>
          <Progress
            part={progress?.totalSec ? progress.doneSec / progress.totalSec : 0}
            label={t('session.transcribe.transcribing')}
          />
          <StopButton sessionId={session.id} />
        </div>
      ) : (
        <NeedsSpeechModel>
          <div className={styles.row}>
            {checkpoint || !transcript ? (
              <Button size="sm" onClick={begin}>
                <Icon name="play" className="icon-solid" />
                <span className="sentence">
                  {checkpoint
                    ? t('session.transcribe.resume', timesOf(checkpoint))
                    : t('session.transcribe.transcribe')}
                </span>
              </Button>
            ) : (
              !isBroken && (
                <Button
                  variant="neutral"
                  size="sm"
                  title={t('session.transcribe.reTranscribeTooltip')}
                  onClick={restart}
                >
                  <Icon name="refresh" />
                  <span className="sentence">{t('session.transcribe.reTranscribe')}</span>
                </Button>
              )
            )}
            {checkpoint && (
              <Button
                variant="neutral"
                size="sm"
                title={t('session.transcribe.restartTooltip')}
                onClick={restart}
              >
                <span className="sentence">{t('session.transcribe.restart')}</span>
              </Button>
            )}
            <TranscribeChoices art={art} hasBothTracks={hasBothTracks} disabled={false} />
          </div>
        </NeedsSpeechModel>
      )}
      {isBroken && (
        <DegradedTranscriptBlock
          health={health}
          onRetranscribe={() => {
            art.setSourceChoice('both');
            void actions.transcribe({ restart: true, source: 'both' });
          }}
        />
      )}
      {!transcribing && <TranscribeErrorBlock art={art} onRetry={restart} />}
      {transcribing && liveText && <LiveText text={liveText} />}
    </section>
  );
}

/** How far an unfinished run came; null when there is nothing to take up. */
function leftOff(transcript: TranscriptWire | null) {
  const progress = transcript?.progress;
  return progress && progress.doneSec < progress.totalSec - NEAR_END_SEC ? progress : null;
}

/** What was heard last, while the recogniser goes on. */
export function LiveText({ text }: { text: string }) {
  const { t } = useTranslation();
  return (
    <p className={`streaming ${styles.live}`} title={t('session.transcribe.live')}>
      {text.slice(-LIVE_CHARS)}
      <span className="caret" />
    </p>
  );
}

const LIVE_CHARS = 600;

export function DegradedTranscriptBlock({
  health: { repeatedText, longestRepeatRun },
  onRetranscribe,
}: {
  health: TranscriptHealth;
  onRetranscribe: () => void;
}) {
  const { t } = useTranslation();
  return (
    <div className={styles.broken}>
      <b>
        <Icon name="alert" />
        {t('session.degradedTranscript.title')}
      </b>
      <p>{t('session.degradedTranscript.body')}</p>
      {repeatedText && (
        <p>
          {t('session.degradedTranscript.detected', {
            text: repeatedText.trim().slice(0, SHOWN_CHARS),
            count: longestRepeatRun,
          })}
        </p>
      )}
      <Button size="sm" onClick={onRetranscribe}>
        {t('session.degradedTranscript.retranscribe')}
      </Button>
    </div>
  );
}
