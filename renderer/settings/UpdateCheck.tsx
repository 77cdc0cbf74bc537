import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { UpdateState } from '../../shared/records';
import { invoke } from '../data/bridge';
import {
  downloadUpdate,
  installUpdate,
  useIsInstalling,
  useUpdateState,
} from '../data/useUpdateState';
import { FailureSentence } from '../parts/FailureSentence';
import { Row } from '../parts/Section';
import { Button } from '../ui/Button';

/** Looks for a newer version, fetches and installs it, each only when the user asks. */
export function UpdateCheck() {
  const { t } = useTranslation();
  const state = useUpdateState();
  const isInstalling = useIsInstalling();
  const [check, setCheck] = useState<'never' | 'running' | 'done'>('never');
  const isChecking = check === 'running';
  const lookForUpdates = async () => {
    setCheck('running');
    await invoke('update:check', {}).then(
      () => setCheck('done'),
      () => setCheck('never'),
    );
  };
  return (
    <>
      <Row>
        {state.kind === 'available' ? (
          <Button size="sm" onClick={downloadUpdate}>
            {t('update.downloadVersion', { version: state.version })}
          </Button>
        ) : state.kind === 'ready' ? (
          <Button size="sm" disabled={isInstalling} onClick={installUpdate}>
            {t(isInstalling ? 'update.installing' : 'update.install')}
          </Button>
        ) : (
          <Button
            variant="secondary"
            size="sm"
            disabled={isChecking || state.kind === 'downloading'}
            onClick={() => void lookForUpdates()}
          >
            {t(isChecking ? 'update.checking' : 'update.check')}
          </Button>
        )}
        <span className="field-help" role="status">
          {!isInstalling && <UpdateText state={state} hasChecked={check === 'done'} />}
        </span>
      </Row>
      {state.kind === 'error' && !isChecking && (
        <FailureSentence of={state.message} otherwise="update.failed" />
      )}
      <p className="field-help">{t('update.manualHint')}</p>
    </>
  );
}

function UpdateText({ state, hasChecked }: { state: UpdateState; hasChecked: boolean }) {
  const { t } = useTranslation();
  switch (state.kind) {
    case 'available':
      return t('update.availableShort');
    case 'downloading':
      return t('update.downloadingShort', { percent: Math.round(state.percent) });
    case 'ready':
      return t('update.readyShort', { version: state.version });
    case 'idle':
      return hasChecked && t('update.upToDate');
    case 'error':
      return null; // said below
  }
}
