import { useCallback, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import type { TextKey } from '../../shared/translations';
import {
  badgeIconFor,
  childFolders,
  filterByFolder,
  folderChainFor,
  isOrganized,
} from '../data/folders';
import { formatNumber } from '../data/format';
import { useNavigate, usePlace } from '../data/navigation';
import { useLoadedSessionItems } from '../data/sessionItems';
import { sessionsBus } from '../data/sessionsBus';
import { useSpaceFolders } from '../data/useFolders';
import { ToolButton } from '../parts/ToolButton';
import { FolderEditDialog } from '../sidebar/FolderEditDialog';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import { lazily } from '../ui/lazily';
import { Tabs } from '../ui/Tabs';
import { CaseDashboard } from './CaseDashboard';
import styles from './FolderBrowser.module.css';
import { MeetingWorkspace } from './MeetingWorkspace';
import { recordedSec, type Scope, scopeKey, sessionsIn, textsOf } from './scope';
import { type FolderTab, useFolderTab } from './useFolderTab';

/** Few folders ask for these, and what they need is large. */
const FolderGraphView = lazily(() =>
  import('../graph/FolderGraphView').then((graph) => graph.FolderGraphView),
);
const FolderStudyView = lazily(
  async () => (await import('../study/course/FolderStudyView')).FolderStudyView,
);
const QuizLauncher = lazily(async () => (await import('../study/quiz/QuizLauncher')).QuizLauncher);

const TAB_NAMES: Record<FolderTab, TextKey> = {
  study: 'folder.study',
  sessions: 'folder.tabSessions',
  graph: 'folder.graph',
};

/** The sessions of a folder, of the inbox, of the favourites or of the whole space. */
export function FolderBrowser({
  folderId,
  favorites,
  inbox,
  root,
}: {
  folderId: string | null;
  favorites: boolean;
  inbox: boolean;
  root: boolean;
}) {
  const { t } = useTranslation();
  const { space } = usePlace();
  const { openFolder, startRecording } = useNavigate();
  const folders = useSpaceFolders();
  const all = useLoadedSessionItems();
  const [isEditing, setIsEditing] = useState(false);

  const folder = folders.find(({ id }) => id === folderId);
  const scope = useMemo((): Scope => {
    if (root) return { kind: 'root' };
    if (inbox) return { kind: 'inbox' };
    if (favorites) return { kind: 'favorites' };
    return folder ? { kind: 'folder', folder } : { kind: 'all' };
  }, [root, inbox, favorites, folder]);
  const spaceItems = useMemo(
    () => all?.filter(({ session }) => session.space === space) ?? null,
    [all, space],
  );
  const items = useMemo(
    () => spaceItems && sessionsIn(scope, spaceItems, folders),
    [scope, spaceItems, folders],
  );

  const texts = textsOf(scope, space, Boolean(spaceItems?.length));
  const name = folder && scope.kind === 'folder' ? folder.name : '';
  const manual = scope.kind === 'folder' && folder?.kind === 'manual' ? folder : null;
  const ancestors = manual ? folderChainFor(manual.id, folders).slice(0, -1) : [];
  const subfolders = manual ? childFolders(manual, folders) : [];
  const { tabs, tab, choose, hasMaterial, waiting } = useFolderTab(manual, space, items?.length);
  const [wantsMaterial, setWantsMaterial] = useState(false);
  const stopWanting = useCallback(() => setWantsMaterial(false), []);
  const sessions = (
    <>
      {manual && items?.length === 0 && (
        <div className={styles.firstSteps}>
          {space === 'study' && (
            <Button
              size="sm"
              onClick={() => {
                setWantsMaterial(true);
                choose('study');
              }}
            >
              <Icon name="plus" />
              {t('folder.addMaterial')}
            </Button>
          )}
          <Button
            variant={space === 'study' ? 'outline' : 'default'}
            size="sm"
            onClick={startRecording}
          >
            <Icon name="mic" />
            {t('nav.newRecording')}
          </Button>
        </div>
      )}
      {scope.kind === 'root' && spaceItems && <SpaceFigures items={spaceItems} folders={folders} />}
      {scope.kind === 'folder' && <CaseDashboard folderId={scope.folder.id} />}
      {items && (
        <MeetingWorkspace
          key={scopeKey(scope, space)}
          items={items}
          space={space}
          searchPlaceholder={t(texts.search, { name })}
          scopeEmpty={t(texts.empty)}
          allFolders={folders}
          currentFolderId={manual?.id ?? null}
          onOpenFolder={openFolder}
          afterOverview={
            subfolders.length > 0 &&
            spaceItems && (
              <section className={styles.subfolders}>
                <h2>{t('folder.subfolders', { count: subfolders.length })}</h2>
                <div>
                  {subfolders.map((child) => (
                    <button type="button" key={child.id} onClick={() => openFolder(child.id)}>
                      <ScopeIcon icon={badgeIconFor(child, space)} isSmall />
                      <span>
                        <b>{child.name}</b>
                        <small>
                          {t('folder.sessionCount', {
                            count: filterByFolder(spaceItems, child, folders).length,
                          })}
                        </small>
                      </span>
                    </button>
                  ))}
                </div>
              </section>
            )
          }
        />
      )}
    </>
  );
  return (
    <div className="page">
      {ancestors.length > 0 && (
        <nav className={styles.crumbs}>
          {ancestors.map((ancestor) => (
            <button
              type="button"
              key={ancestor.id}
              title={t('folder.openNamed', { name: ancestor.name })}
              onClick={() => openFolder(ancestor.id)}
            >
              <Icon name="folder" />
              {ancestor.name}
            </button>
          ))}
        </nav>
      )}
      <header className={styles.head}>
        <ScopeIcon icon={texts.icon} />
        <div>
          <h1>
            {texts.title ? t(texts.title) : name}
            {manual && (
              <ToolButton
                icon="pen"
                size="icon-sm"
                title={t('folder.editFolder')}
                onClick={() => setIsEditing(true)}
              />
            )}
          </h1>
          {items && <p>{t('folder.sessionCount', { count: items.length })}</p>}
        </div>
        {manual && hasMaterial && tab !== 'study' && (
          <div className={styles.studyNow}>
            <Button size="sm" onClick={() => choose('study')}>
              {t('folder.studyNow')}
              {waiting > 0 && <small>{waiting}</small>}
            </Button>
            <QuizLauncher
              scope={{ kind: 'folder', folderId: manual.id }}
              trigger={(open) => (
                <Button variant="outline" size="sm" onClick={open}>
                  {t('folder.quizCourse')}
                </Button>
              )}
            />
          </div>
        )}
      </header>
      {isEditing && manual && (
        <FolderEditDialog
          folder={manual}
          onClose={() => setIsEditing(false)}
          onSaved={() => {
            setIsEditing(false);
            sessionsBus.emit();
          }}
        />
      )}

      {tabs && manual ? (
        <div className={styles.tabs}>
          <Tabs
            label={name}
            tabs={tabs.map((id) => ({ id, label: t(TAB_NAMES[id]) }))}
            active={tab ?? 'study'}
            onChange={choose}
          >
            {tab === 'study' && (
              <FolderStudyView
                folderId={manual.id}
                folderName={manual.name}
                onClose={() => choose('sessions')}
                addOpenRequest={wantsMaterial}
                onAddOpenRequestHandled={stopWanting}
              />
            )}
            {tab === 'sessions' && sessions}
            {tab === 'graph' && (
              <FolderGraphView
                key={manual.id}
                folderId={manual.id}
                onClose={() => choose('sessions')}
              />
            )}
          </Tabs>
        </div>
      ) : (
        sessions
      )}
    </div>
  );
}

function ScopeIcon({ icon, isSmall }: { icon: IconName; isSmall?: boolean }) {
  return (
    <span className={styles.scopeIcon} data-small={isSmall || undefined}>
      <Icon name={icon} />
    </span>
  );
}

/** A whole space in four numbers. */
function SpaceFigures({ items, folders }: { items: SessionListItem[]; folders: FolderWire[] }) {
  const { t } = useTranslation();
  const { space } = usePlace();
  const { hours, unfiled } = useMemo(
    () => ({
      hours: items.reduce((sum, { session }) => sum + recordedSec(session), 0) / 3600,
      unfiled: items.filter((item) => !isOrganized(item, folders)).length,
    }),
    [items, folders],
  );
  const recorded =
    hours >= 1
      ? t('folder.stats.hours', { value: formatNumber(hours, 1) })
      : t('folder.stats.minutes', { value: Math.round(hours * 60) });
  const figures = [
    [t(space === 'study' ? 'folder.stats.sessions' : 'folder.stats.meetings'), items.length],
    [t('folder.stats.recorded'), recorded],
    [t('folder.stats.inInbox'), unfiled],
    [t('folder.stats.folders'), folders.length],
  ] as const;
  return (
    <dl className={styles.figures}>
      {figures.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
