import { useEffect, useLayoutEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import { invoke, subscribe } from '../data/bridge';
import { applyUiLanguage } from '../data/i18n';
import { NavigationProvider, useNavigate, usePlace } from '../data/navigation';
import { sessionsBus } from '../data/sessionsBus';
import { showSettings, useLoadedSettings } from '../data/settings';
import { lockedSpace } from '../data/space';
import { adoptTheme, useThemedDocument } from '../data/useTheme';
import type { View } from '../data/views';
import { FailureLine } from '../parts/FailureLine';
import { loadPage } from './pages';

export function App() {
  return (
    <NavigationProvider>
      <MainWindow />
    </NavigationProvider>
  );
}

/** Waits for the settings, lets a new user set things up, then shows the shell. */
function MainWindow() {
  const { t } = useTranslation();
  const settings = useLoadedSettings();
  const [screens, setScreens] = useState<Screens | null>(null);
  const [loadError, setLoadError] = useState<string | null>(null);
  useThemedDocument();
  const { space, view } = usePlace();
  const { open, openSettings, switchSpace } = useNavigate();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the page on which the window opens
  useEffect(() => {
    loadScreens(view).then(
      ({ settings, ...loaded }) => {
        setScreens(loaded);
        adoptTheme(settings);
        if (settings.uiLanguage) applyUiLanguage(settings.uiLanguage);
        showSettings(settings);
      },
      (failure) => setLoadError(messageOf(failure)),
    );
  }, []);

  useEffect(() => {
    const stops = [
      subscribe('menu:openSettings', openSettings),
      subscribe('study:openHome', () => switchSpace('study')),
      subscribe('sessions:changed', ({ sessionId }) => sessionsBus.emit(sessionId)),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [openSettings, switchSpace]);

  // Whatever leads to another space, the product mode leads back before it is seen.
  const locked = lockedSpace(settings?.productMode);
  useLayoutEffect(() => {
    if (!locked || locked === space) return;
    switchSpace(locked);
    // Who has just chosen it goes on with the settings.
    if (view.kind === 'settings') open(view);
  }, [locked, space, view, switchSpace, open]);

  if (!settings || !screens) {
    return (
      <div className="boot">
        {loadError ? <FailureLine of={loadError} /> : <p>{t('common.loading')}</p>}
      </div>
    );
  }

  const { SetupWizard, Shell } = screens;
  if (SetupWizard && !settings.setupComplete) {
    return (
      <SetupWizard
        onDone={(saved, landing) => {
          showSettings(saved);
          if (landing) switchSpace(landing);
        }}
      />
    );
  }
  return <Shell />;
}

type Screens = Omit<Awaited<ReturnType<typeof loadScreens>>, 'settings'>;

/** All that the first picture needs, side by side. */
async function loadScreens(view: View) {
  const [settings, { Shell }] = await Promise.all([
    invoke('settings:get', {}),
    import('./Shell'),
    // Should it fail, the shell says so in its place.
    loadPage(view.kind).catch(() => {}),
  ]);
  const setup = settings.setupComplete ? null : await import('../setup/SetupWizard');
  return { settings, Shell, SetupWizard: setup?.SetupWizard };
}
