import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { sessionsBus } from '../data/sessionsBus';
import { useOnLeave } from '../data/useOnLeave';
import { FailureSentence } from '../parts/FailureSentence';
import { Icon } from '../ui/Icon';
import styles from './header.module.css';

const MOST_CHARACTERS = 64;

export function TagsRow({ sessionId, tags }: { sessionId: string; tags: string[] }) {
  const { t } = useTranslation();
  const { change, error } = useTagChanges(sessionId, tags);
  const [typed, setTyped] = useState<string | null>(null);
  const opener = useRef<HTMLButtonElement>(null);

  const add = () => {
    const tag = typed?.trim().toLowerCase().slice(0, MOST_CHARACTERS);
    if (tag) change((known) => (known.includes(tag) ? known : [...known, tag]));
  };
  useOnLeave(add);
  return (
    <span className={styles.tags}>
      {tags.map((tag) => (
        <span key={tag} className={`tag ${styles.tag}`}>
          {tag}
          <button
            type="button"
            title={t('session.tags.remove')}
            aria-label={`${t('session.tags.remove')}: ${tag}`}
            onClick={() => change((known) => known.filter((one) => one !== tag))}
          >
            <Icon name="x" />
          </button>
        </span>
      ))}
      {typed === null ? (
        <button ref={opener} type="button" className={styles.quiet} onClick={() => setTyped('')}>
          {t('session.tags.addTag')}
        </button>
      ) : (
        <input
          className={styles.newTag}
          // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was pressed
          autoFocus
          value={typed}
          placeholder={t('session.tags.add')}
          aria-label={t('session.tags.add')}
          onChange={({ target }) => setTyped(target.value)}
          onBlur={() => {
            add();
            setTyped(null);
          }}
          onKeyDown={({ key }) => {
            if (key === 'Enter') {
              add();
              setTyped('');
            } else if (key === 'Escape') {
              setTyped(null);
              requestAnimationFrame(() => opener.current?.focus());
            }
          }}
        />
      )}
      {error !== null && <FailureSentence of={error} />}
    </span>
  );
}

/**
 * The whole list is stored each time. Changes wait for each other, and each builds on the list that
 * the last one left: of two quick ones none is lost.
 */
function useTagChanges(sessionId: string, tags: string[]) {
  const [error, setError] = useState<unknown>(null);
  const stored = useRef(tags);
  const changes = useRef({ last: Promise.resolve(), waiting: 0 });
  useEffect(() => {
    if (changes.current.waiting === 0) stored.current = tags;
  }, [tags]);

  const save = async (next: (known: string[]) => string[]) => {
    const wanted = next(stored.current);
    if (wanted === stored.current) return;
    try {
      stored.current = (await invoke('sessions:setTags', { sessionId, tags: wanted })).tags;
      sessionsBus.emit(sessionId);
    } catch (failure) {
      setError(failure);
    }
  };
  const change = (next: (known: string[]) => string[]) => {
    const queue = changes.current;
    setError(null);
    queue.waiting += 1;
    queue.last = queue.last
      .then(() => save(next))
      .finally(() => {
        queue.waiting -= 1;
      });
  };
  return { change, error };
}
