import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { LANGUAGE_CODES } from '../../shared/choices';
import type { Space } from '../../shared/session';
import { useSettings } from '../data/settings';
import { lockedSpace, SPACE_ORDER } from '../data/space';
import { Button } from '../ui/Button';
import {
  DropdownMenu,
  DropdownMenuChoice,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../ui/DropdownMenu';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import type { SessionActions, SessionPageState } from './page';
import { moveToSpace, revealSession } from './sessionRequests';

const SPACE_ITEMS = {
  business: { icon: 'briefcase', text: 'session.moveToBusiness' },
  study: { icon: 'graduation-cap', text: 'session.moveToStudy' },
  legal: { icon: 'scale', text: 'session.moveToLegal' },
} as const satisfies Record<Space, { icon: IconName; text: string }>;

/** What is done with a session more rarely, and the languages it is read and written in. */
export function SessionMoreMenu({
  sessionId,
  space,
  art,
  actions,
  genLang,
  activeArtifactTypeIds,
  onContinue,
  onMoveToFolder,
  onShowLectureTools,
  isLive,
}: {
  sessionId: string;
  space: Space;
  art: SessionPageState;
  actions: SessionActions;
  genLang: string | undefined;
  activeArtifactTypeIds: string[] | null;
  /** Null when nothing can be added to the recording. */
  onContinue: (() => void) | null;
  onMoveToFolder: () => void;
  /** Null where there are none. */
  onShowLectureTools: (() => void) | null;
  isLive: boolean;
}) {
  const { t } = useTranslation();
  const areToolsWanted = useRef(false);
  const { productMode } = useSettings();
  const locked = lockedSpace(productMode);
  // Where the window can't go, the session would be out of reach.
  const spaces = SPACE_ORDER.filter((one) => one !== space && (!locked || one === locked));
  const hasReadings = art.activeTab === 'overview' && art.transcript !== null;
  const isRegenerating =
    art.regeneratingAll || art.summarizing || art.extractingTasks || art.extractingDecisions;
  const languages = LANGUAGE_CODES.filter((code) => code !== 'auto').map(
    (code) => [code, t(`lang.${code}`)] as const,
  );

  return (
    <DropdownMenu open={art.moreMenuOpen} onOpenChange={art.setMoreMenuOpen}>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon-sm"
          title={t('session.more.menu')}
          aria-label={t('session.more.menu')}
        >
          <Icon name="more" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="end"
        onCloseAutoFocus={(event) => {
          if (!areToolsWanted.current) return;
          areToolsWanted.current = false;
          event.preventDefault(); // they get the focus in place of the menu's button
          onShowLectureTools?.();
        }}
      >
        {onContinue && (
          <DropdownMenuItem onSelect={onContinue}>
            <Icon name="mic" />
            {t('session.continue.button')}
          </DropdownMenuItem>
        )}
        <DropdownMenuItem onSelect={() => art.setNotesOpen(true)}>
          <Icon name="pen" />
          {t(art.notesText.trim() ? 'session.note.edit' : 'session.note.add')}
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={onMoveToFolder}>
          <Icon name="folder" />
          {t('session.more.moveToFolder')}
        </DropdownMenuItem>
        {onShowLectureTools && (
          <DropdownMenuItem
            onSelect={() => {
              areToolsWanted.current = true;
            }}
          >
            <Icon name="panel-right" />
            {t('lectureSidebar.show')}
          </DropdownMenuItem>
        )}
        {spaces.map((target) => (
          <DropdownMenuItem key={target} onSelect={() => moveToSpace(sessionId, target)}>
            <Icon name={SPACE_ITEMS[target].icon} />
            {t(SPACE_ITEMS[target].text)}
          </DropdownMenuItem>
        ))}
        <DropdownMenuItem onSelect={() => revealSession(sessionId)}>
          <Icon name="archive" />
          {t('session.openFolder')}
        </DropdownMenuItem>

        {hasReadings && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuChoice
              label={t('session.translate.label')}
              value={art.viewLang}
              options={[['original', t('session.translate.original')], ...languages]}
              disabled={art.translating}
              onChange={(lang) => void actions.selectViewLang(lang)}
            />
            {art.viewLang === 'original' ? (
              <>
                <DropdownMenuChoice
                  label={t('session.card.outputLangLabel')}
                  value={art.outputLang}
                  options={[['auto', t('session.card.langAuto')], ...languages]}
                  onChange={art.setOutputLang}
                />
                <DropdownMenuItem
                  disabled={isRegenerating}
                  onSelect={() => void actions.regenerateAll(activeArtifactTypeIds, genLang)}
                >
                  <Icon name="sparkles" />
                  {t('session.card.regenerateAll')}
                </DropdownMenuItem>
              </>
            ) : (
              <DropdownMenuLabel inset>{t('session.translate.readOnly')}</DropdownMenuLabel>
            )}
            {!art.transcript?.progress && (
              <DropdownMenuItem
                title={t('session.transcribe.reTranscribeTooltip')}
                disabled={art.transcribing || isLive}
                onSelect={() => void actions.transcribe({ restart: true })}
              >
                <Icon name="refresh" />
                <span className="sentence">{t('session.transcribe.reTranscribe')}</span>
              </DropdownMenuItem>
            )}
          </>
        )}

        <DropdownMenuSeparator />
        <DropdownMenuItem
          variant="destructive"
          disabled={isLive}
          onSelect={() => void actions.onClickDelete()}
        >
          <Icon name="trash" />
          {t('session.deleteMeeting')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
