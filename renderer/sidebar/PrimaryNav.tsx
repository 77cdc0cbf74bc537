import { useTranslation } from 'react-i18next';
import type { TextKey } from '../../shared/translations';
import { useNavigate, usePlace } from '../data/navigation';
import type { View } from '../data/views';
import type { IconName } from '../ui/icons';
import { NavRow } from './NavRow';
import styles from './Sidebar.module.css';

interface Entry {
  opens: View;
  alsoCurrentFor?: View['kind'];
  icon: IconName;
  label: TextKey;
  tooltip: TextKey;
}

const SEARCH: Entry = {
  opens: { kind: 'search' },
  icon: 'search',
  label: 'nav.search',
  tooltip: 'sidebar.searchTooltip',
};

const DIRECTORY: Entry[] = [
  {
    opens: { kind: 'people' },
    alsoCurrentFor: 'person',
    icon: 'users',
    label: 'nav.people',
    tooltip: 'sidebar.peopleTooltip',
  },
  {
    opens: { kind: 'organisations' },
    alsoCurrentFor: 'organisation',
    icon: 'building',
    label: 'nav.organisations',
    tooltip: 'sidebar.organisationsTooltip',
  },
  {
    opens: { kind: 'projects' },
    alsoCurrentFor: 'project',
    icon: 'briefcase',
    label: 'nav.projects',
    tooltip: 'sidebar.projectsTooltip',
  },
];

const STUDY: Entry[] = [
  {
    opens: { kind: 'study-home' },
    icon: 'home',
    label: 'nav.studyHome',
    tooltip: 'sidebar.homeTooltip',
  },
  {
    opens: { kind: 'study-progress' },
    icon: 'trending-up',
    label: 'nav.progress',
    tooltip: 'sidebar.progressTooltip',
  },
];

/** The pages that every meeting leads to, or those of studying. */
export function PrimaryNav({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation();
  const { view, space } = usePlace();
  const { open, openRoot } = useNavigate();
  return (
    <>
      <div className={styles.group}>
        {[SEARCH, ...(space === 'study' ? STUDY : DIRECTORY)].map((entry) => (
          <NavRow
            key={entry.label}
            icon={entry.icon}
            label={t(entry.label)}
            tooltip={t(entry.tooltip)}
            active={view.kind === entry.opens.kind || view.kind === entry.alsoCurrentFor}
            collapsed={collapsed}
            onClick={() => open(entry.opens)}
          />
        ))}
      </div>
      <div className={styles.group}>
        <NavRow
          icon="archive"
          label={t('nav.allSessions')}
          active={view.kind === 'folder' && view.root === true}
          collapsed={collapsed}
          onClick={openRoot}
        />
      </div>
    </>
  );
}
