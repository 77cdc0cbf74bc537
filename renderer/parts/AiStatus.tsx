import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { codeOf } from '../../shared/failures';
import { invoke } from '../data/bridge';
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../ui/Dialog';
import { Icon } from '../ui/Icon';
import styles from './AiStatus.module.css';

export interface AiStatus {
  /** Assumed until the main process says otherwise. */
  configured: boolean;
  refresh: () => Promise<void>;
  /** Ask before an AI action: false means that it must not start, and the user has been told why. */
  requireAi: () => Promise<boolean>;
  /** Hand an AI action's error over: true means that it was the missing model, and has been explained. */
  reportError: (error: unknown) => boolean;
}

const AiStatusContext = createContext<AiStatus | null>(null);

export function useAiStatus(): AiStatus {
  const status = useContext(AiStatusContext);
  if (!status) throw new Error('useAiStatus must be used within AiStatusProvider');
  return status;
}

export function AiStatusProvider({
  onOpenSettings,
  children,
}: {
  onOpenSettings: () => void;
  children: ReactNode;
}) {
  const [configured, setConfigured] = useState(true);
  const [dialogOpen, setDialogOpen] = useState(false);
  const lastKnown = useRef(true);
  const refuse = useRef<(() => void) | null>(null);

  const learn = useCallback((next: boolean) => {
    lastKnown.current = next;
    setConfigured(next);
  }, []);

  const refresh = useCallback(async () => {
    try {
      learn((await invoke('ai:status', {})).configured);
    } catch {
      // What was last known still counts.
    }
  }, [learn]);

  useEffect(() => void refresh(), [refresh]);

  const status = useMemo(
    (): AiStatus => ({
      configured,
      refresh,

      requireAi: async () => {
        await refresh();
        if (lastKnown.current) return true;
        // Whoever asked before gets an answer too: the one dialog is about both.
        refuse.current?.();
        setDialogOpen(true);
        return new Promise((resolve) => {
          refuse.current = () => resolve(false);
        });
      },

      reportError: (error) => {
        if (codeOf(error) !== 'no-llm') return false;
        learn(false);
        setDialogOpen(true);
        return true;
      },
    }),
    [configured, refresh, learn],
  );

  const settle = () => {
    setDialogOpen(false);
    void refresh();
    refuse.current?.();
    refuse.current = null;
  };

  return (
    <AiStatusContext value={status}>
      {children}
      <SetupAiDialog
        open={dialogOpen}
        onOpenChange={(open) => !open && settle()}
        onOpenSettings={() => {
          settle();
          onOpenSettings();
        }}
      />
    </AiStatusContext>
  );
}

export function SetupAiDialog({
  open,
  onOpenChange,
  onOpenSettings,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onOpenSettings: () => void;
}) {
  const { t } = useTranslation();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('ai.setup.title')}</DialogTitle>
          <DialogDescription>{t('ai.setup.help')}</DialogDescription>
        </DialogHeader>
        <button type="button" className={styles.way} onClick={onOpenSettings}>
          <Icon name="cpu" />
          <b>{t('ai.setup.localTitle')}</b>
          <span>{t('ai.setup.localHelp')}</span>
        </button>
      </DialogContent>
    </Dialog>
  );
}
