import { useTranslation } from 'react-i18next';
import type { Space } from '../../shared/session';
import type { View } from '../data/views';
import type { IconName } from '../ui/icons';
import { NavRow } from './NavRow';

interface Entry {
  opens: View;
  alsoCurrentFor?: View['kind'];
  icon: IconName;
  label: string;
  tooltip: string;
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

export function PrimaryNav({
  view,
  onSelect,
  space,
  collapsed,
  onOpenRoot,
}: {
  view: View;
  onSelect: (view: View) => void;
  space: Space;
  collapsed: boolean;
  onOpenRoot: () => void;
}) {
  const { t } = useTranslation();
  return (
    <>
      <div className="nav-group">
        {[SEARCH, ...(space === 'study' ? STUDY : DIRECTORY)].map((entry) => (
          <NavRow
            key={entry.label}
            icon={entry.icon}
            label={t(entry.label)}
            tooltip={t(entry.tooltip)}
            active={view.kind === entry.opens.kind || view.kind === entry.alsoCurrentFor}
            collapsed={collapsed}
            onClick={() => onSelect(entry.opens)}
          />
        ))}
      </div>
      <div className="nav-group">
        <NavRow
          icon="archive"
          label={t('nav.allSessions')}
          active={view.kind === 'folder' && view.root === true}
          collapsed={collapsed}
          onClick={onOpenRoot}
        />
      </div>
    </>
  );
}
