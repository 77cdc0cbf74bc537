import { useTranslation } from 'react-i18next';
import type { Space } from '../../shared/session';
import { folderCrumbsFor } from '../data/folders';
import { withoutSign } from '../data/format';
import { useNavigate } from '../data/navigation';
import { useFolders } from '../data/useFolders';
import { Icon } from '../ui/Icon';
import styles from './header.module.css';

/** Where the session is filed, each folder a way there; unfiled, the way to file it. */
export function FolderBreadcrumb({
  sessionId,
  space,
  onFile,
}: {
  sessionId: string;
  space: Space;
  onFile: () => void;
}) {
  const { t } = useTranslation();
  const { openFolder } = useNavigate();
  const { folders } = useFolders();
  if (!folders) return null;
  const path = folderCrumbsFor(
    sessionId,
    folders.filter((folder) => folder.space === space),
  );
  return (
    <span className={styles.crumbs}>
      {path.length === 0 && (
        <button type="button" className={styles.quiet} onClick={onFile}>
          <Icon name="folder" />
          <span className="sentence">{withoutSign(t('session.folder.addToFolder'))}</span>
        </button>
      )}
      {path.map(({ id, name }, index) => (
        <span key={id}>
          {index > 0 && '›'}
          <button
            type="button"
            title={t('session.folder.openFolder', { name })}
            onClick={() => openFolder(id)}
          >
            {index === 0 && <Icon name="folder" />}
            {name}
          </button>
        </span>
      ))}
    </span>
  );
}
