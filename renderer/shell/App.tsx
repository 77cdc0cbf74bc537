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
import { FailureLine } from '../parts/FailureLine';
import './shell.css';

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
  const [screens, setScreens] = useState<typeof import('./screens') | null>(null);
  const [loadError, setLoadError] = useState<string | null>(null);
  const themeAttributes = useThemedDocument();
  const { space } = usePlace();
  const { openSettings, switchSpace } = useNavigate();

  useEffect(() => {
    Promise.all([invoke('settings:get', {}), import('./screens')]).then(
      ([loaded, screens]) => {
        setScreens(screens);
        adoptTheme(loaded);
        if (loaded.uiLanguage) applyUiLanguage(loaded.uiLanguage);
        showSettings(loaded);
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
    if (locked && locked !== space) switchSpace(locked);
  }, [locked, space, switchSpace]);

  if (!settings || !screens) {
    return (
      <div className="boot">
        {loadError ? <FailureLine of={loadError} /> : <p>{t('common.loading')}</p>}
      </div>
    );
  }

  const { SetupWizard, Shell } = screens;
  if (!settings.setupComplete) {
    return (
      <SetupWizard
        onDone={(saved, landing) => {
          showSettings(saved);
          if (landing) switchSpace(landing);
        }}
      />
    );
  }
  return <Shell themeAttributes={themeAttributes} />;
}
