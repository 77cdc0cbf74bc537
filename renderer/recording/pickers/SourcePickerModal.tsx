import { type ReactNode, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CaptureSource } from '../../../shared/contracts/recording';
import { withoutSign } from '../../data/format';
import { Button } from '../../ui/Button';
import { cn } from '../../ui/cn';
import { Dialog, DialogContent, DialogTitle } from '../../ui/Dialog';
import { SearchInput } from '../../ui/fields';
import { Icon } from '../../ui/Icon';
import { SourceCard } from './SourceCard';
import styles from './SourcePickerModal.module.css';
import { sourceGroups } from './sourceGroups';

export interface SourcePickerProps {
  sources: CaptureSource[];
  /** Null or empty: the primary screen. */
  selectedId: string | null;
  /** Null stands for the primary screen. The caller closes the picker. */
  onPick: (id: string | null) => void;
  onRefresh: () => void;
  onClose: () => void;
  /** Windows to show first, in this order. */
  suggestedIds?: string[];
}

/** Every screen and window that can be recorded, each with its picture. */
export function SourcePickerModal(props: SourcePickerProps) {
  const { sources, selectedId, onPick, onRefresh, onClose, suggestedIds } = props;
  const { t } = useTranslation();
  const [filter, setFilter] = useState('');
  const filterInput = useRef<HTMLInputElement>(null);
  const groups = useMemo(
    () => sourceGroups(sources, filter, suggestedIds),
    [sources, filter, suggestedIds],
  );
  const { screens, suggested, windows, windowCount, isFiltered } = groups;

  const cards = (shown: CaptureSource[], size: 'compact' | 'large') =>
    shown.map(({ id, name, thumbnailDataUrl }) => (
      <SourceCard
        key={id}
        label={name}
        thumb={thumbnailDataUrl || null}
        selected={id === selectedId}
        size={size}
        onClick={() => onPick(id)}
      />
    ));

  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent
        className={styles.picker}
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          filterInput.current?.focus();
        }}
      >
        <header className={styles.head}>
          <div>
            <DialogTitle>{t('recording.chooseWhatToRecord')}</DialogTitle>
            <p>
              {t('recording.windowCount', { count: windowCount })} ·{' '}
              {t('recording.screenCount', { count: screens.length })}
            </p>
          </div>
          <SearchInput
            className={styles.filter}
            label={t('recording.filterWindows')}
            ref={filterInput}
            value={filter}
            onChange={(event) => setFilter(event.target.value)}
          />
          <Button variant="ghost" size="sm" title={t('recording.refresh')} onClick={onRefresh}>
            <Icon name="refresh" />
            <span className="sentence">{withoutSign(t('recording.refreshBtn'))}</span>
          </Button>
        </header>
        <div className={styles.list}>
          <Group title={t('recording.screens')} count={screens.length + 1} size="compact">
            <SourceCard
              label={t('recording.primaryScreen')}
              thumb={null}
              selected={!selectedId}
              onClick={() => onPick(null)}
            />
            {cards(screens, 'compact')}
          </Group>
          {suggested.length > 0 && (
            <Group title={t('recording.meetingWindows')} count={suggested.length} size="large">
              {cards(suggested, 'large')}
            </Group>
          )}
          <Group
            title={t('recording.windows')}
            count={windows.length}
            total={isFiltered && windows.length < windowCount ? windowCount : undefined}
            size="large"
          >
            {windows.length > 0 ? (
              cards(windows, 'large')
            ) : (
              <p className={cn(styles.none, 'sentence')}>
                {t(isFiltered ? 'recording.noWindowsMatch' : 'recording.noWindowsReported')}
              </p>
            )}
          </Group>
        </div>
      </DialogContent>
    </Dialog>
  );
}

function Group({
  title,
  count,
  total,
  size,
  children,
}: {
  title: string;
  count: number;
  total?: number;
  size: 'compact' | 'large';
  children: ReactNode;
}) {
  const { t } = useTranslation();
  return (
    <section>
      <h3>
        {title}{' '}
        <span>
          {count} {total !== undefined && t('recording.ofTotal', { total })}
        </span>
      </h3>
      <div className={styles[size]}>{children}</div>
    </section>
  );
}
