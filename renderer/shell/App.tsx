import { useEffect, useLayoutEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Settings } from '../../shared/settings';
import { invoke, subscribe } from '../data/bridge';
import { errorText } from '../data/errors';
import { applyUiLanguage } from '../data/i18n';
import { sessionsBus } from '../data/sessionsBus';
import { patchSettings } from '../data/settings';
import { ErrorLine } from '../ui/messages';
import './shell.css';
import { lockedSpace } from '../data/space';
import { useNavigation } from '../data/useNavigation';
import { useTheme } from '../data/useTheme';

/** The main window: waits for the settings, lets a new user set things up, then shows the shell. */
export function App() {
  const { t } = useTranslation();
  const [settings, setSettings] = useState<Settings | null>(null);
  const [screens, setScreens] = useState<typeof import('./screens') | null>(null);
  const [loadError, setLoadError] = useState<string | null>(null);
  const themeControls = useTheme();
  const navigation = useNavigation();
  const { adoptTheme } = themeControls;
  const { space, openSettings, switchSpace } = navigation;

  useEffect(() => {
    Promise.all([invoke('settings:get', {}), import('./screens')]).then(
      ([loaded, screens]) => {
        setScreens(screens);
        adoptTheme(loaded);
        if (loaded.uiLanguage) applyUiLanguage(loaded.uiLanguage);
        setSettings(loaded);
      },
      (failure) => setLoadError(errorText(failure)),
    );
  }, [adoptTheme]);

  useEffect(() => {
    const stops = [
      subscribe('menu:openSettings', openSettings),
      subscribe('study:openHome', () => switchSpace('study')),
      subscribe('sessions:changed', () => sessionsBus.emit()),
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
        {loadError ? <ErrorLine>{loadError}</ErrorLine> : <p>{t('common.loading')}</p>}
      </div>
    );
  }

  const { SetupWizard, Shell } = screens;
  if (!settings.setupComplete) {
    return (
      <SetupWizard
        onDone={(saved, landing) => {
          setSettings(saved);
          if (landing) switchSpace(landing);
        }}
      />
    );
  }

  /** Should saving fail, the window keeps the change until it closes. */
  const change = (changed: Partial<Settings>) => {
    setSettings({ ...settings, ...changed });
    patchSettings(changed).catch(() => {});
  };
  return (
    <Shell
      settings={settings}
      navigation={navigation}
      spaceLocked={locked !== null}
      themeControls={themeControls}
      updateUiLanguage={(uiLanguage) => {
        applyUiLanguage(uiLanguage);
        change({ uiLanguage });
      }}
      updateProductMode={(productMode) => change({ productMode })}
    />
  );
}
