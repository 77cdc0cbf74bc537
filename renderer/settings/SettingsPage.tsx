import { startTransition, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { can, type EditionCapabilities } from '../../shared/editions';
import type { TextKey } from '../../shared/translations';
import { usePlace } from '../data/navigation';
import { rereadSettings } from '../data/settings';
import { ShareMineSection } from '../lessons/ShareMineSection';
import { cn } from '../ui/cn';
import { AboutSection } from './AboutSection';
import { AiProviderSection } from './AiProviderSection';
import { AppearanceSection } from './AppearanceSection';
import { ArtifactAudienceSection } from './ArtifactAudienceSection';
import { DictionarySection } from './DictionarySection';
import { EmailDefaults } from './EmailDefaults';
import { GlobalShortcut } from './GlobalShortcut';
import { LensPresetsSection } from './LensPresetsSection';
import { OutputLanguageSetting } from './OutputLanguageSetting';
import { OwnerPersonSection } from './OwnerPersonSection';
import { ProductModeSection } from './ProductModeSection';
import { QuizSettingsSection } from './QuizSettingsSection';
import { RecordingDefaults } from './RecordingDefaults';
import { RelationTypesCard } from './RelationTypesCard';
import styles from './SettingsPage.module.css';
import { SmarterSearchSection } from './SmarterSearchSection';
import { StudyRemindersSection } from './StudyRemindersSection';
import { SyncSection } from './SyncSection';
import { TagGestureSection } from './TagGestureSection';
import { TranscriptionEngineSection } from './TranscriptionEngineSection';
import { WordExportSection } from './WordExportSection';

/** The contents. Each id is that of the section it leads to. */
const SETTINGS_SECTIONS: readonly {
  id: string;
  labelKey: TextKey;
  /** Other editions don't have the section. */
  needs?: keyof EditionCapabilities;
}[] = [
  { id: 'appearance', labelKey: 'settings.sections.appearance' },
  { id: 'you', labelKey: 'settings.sections.you' },
  { id: 'product-mode', labelKey: 'settings.sections.productMode' },
  { id: 'relations', labelKey: 'settings.sections.relations' },
  { id: 'recording', labelKey: 'settings.sections.recording' },
  { id: 'quiz', labelKey: 'settings.sections.quiz' },
  { id: 'email', labelKey: 'settings.sections.email' },
  { id: 'word-export', labelKey: 'settings.sections.wordExport' },
  { id: 'transcription', labelKey: 'settings.sections.transcription' },
  { id: 'dictionary', labelKey: 'settings.sections.dictionary' },
  { id: 'shortcuts', labelKey: 'settings.sections.shortcuts' },
  { id: 'ai-provider', labelKey: 'settings.sections.aiProvider' },
  { id: 'smarter-search', labelKey: 'settings.sections.smarterSearch' },
  { id: 'sync', labelKey: 'settings.sections.sync', needs: 'contentSync' },
  { id: 'share', labelKey: 'settings.sections.share', needs: 'shareLinks' },
  { id: 'about', labelKey: 'settings.sections.about' },
];

export function SettingsPage() {
  const { t } = useTranslation();
  // The main process changes some by itself.
  useEffect(() => void rereadSettings().catch(() => {}), []);
  const { view } = usePlace();
  const section = view.kind === 'settings' ? view.section : undefined;
  const chapters = useRef<HTMLDivElement>(null);
  useEffect(() => (section ? leadTo(section, chapters.current!) : undefined), [section]);
  return (
    <div className={`page ${styles.settings}`}>
      <header>
        <h1>{t('settings.title')}</h1>
        <p>{t('settings.subtitle')}</p>
      </header>
      <nav className={styles.contents} aria-label={t('settings.title')}>
        {SETTINGS_SECTIONS.filter(({ needs }) => !needs || can(needs)).map(({ id, labelKey }) => (
          <a
            key={id}
            href={`#${id}`}
            onClick={(event) => {
              event.preventDefault();
              goToSection(id);
            }}
          >
            {t(labelKey)}
          </a>
        ))}
      </nav>
      <div ref={chapters} className={cn('margin-line', styles.chapters)}>
        <AppearanceSection />
        <OwnerPersonSection />
        <ProductModeSection />
        <RelationTypesCard />
        <RecordingDefaults />
        <ChaptersBelow atOnce={section !== undefined} />
      </div>
    </div>
  );
}

/** The chapters above fill the window, so these come right after its first picture, unless one is asked for. */
function ChaptersBelow({ atOnce }: { atOnce: boolean }) {
  const [areDue, setAreDue] = useState(atOnce);
  useEffect(() => startTransition(() => setAreDue(true)), []);
  return (
    areDue && (
      <>
        <LensPresetsSection />
        <ArtifactAudienceSection />
        <QuizSettingsSection />
        <StudyRemindersSection />
        <OutputLanguageSetting />
        <EmailDefaults />
        <WordExportSection />
        <TranscriptionEngineSection />
        <DictionarySection />
        <GlobalShortcut />
        <TagGestureSection />
        <AiProviderSection />
        <SmarterSearchSection />
        <SyncSection />
        <ShareMineSection />
        <AboutSection />
      </>
    )
  );
}

const OWN_MOVES = ['wheel', 'pointerdown', 'keydown'];

/** Goes there again whenever the chapters grow, as they do while they load, until the user moves on. */
function leadTo(section: string, chapters: HTMLElement): () => void {
  const growth = new ResizeObserver(() => goToSection(section));
  growth.observe(chapters);
  const stop = () => {
    growth.disconnect();
    for (const move of OWN_MOVES) window.removeEventListener(move, stop);
  };
  for (const move of OWN_MOVES) window.addEventListener(move, stop);
  return stop;
}

/** Scrolls there, and lets the keyboard go on from there. The window's address stays as it is. */
function goToSection(id: string): void {
  const section = document.getElementById(id);
  if (!section) return;
  section.scrollIntoView();
  section.querySelector('h2')?.focus({ preventScroll: true });
}
