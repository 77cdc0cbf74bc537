import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PersonWire } from '../../shared/contracts/directory';
import { personPhotoUrl } from '../../shared/mediaUrl';
import type { TextKey } from '../../shared/translations';
import { invoke } from '../data/bridge';
import { anySession, oneSession, sessionsBus } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { PersonChip } from '../parts/PersonChip';
import { Button } from '../ui/Button';
import { CheckRow, Input } from '../ui/fields';
import { Icon } from '../ui/Icon';
import styles from './faceTagger.module.css';
import { matchPeople } from './matchPeople';

type View =
  'search' | 'pick' | 'create' | { person: PersonWire; withPhoto: boolean; photo: string };

/** Asks whom a cut-out shows: someone of the directory, or a new person. */
export function FaceTaggerMenu({
  face,
  sessionId,
  anchor,
  recognisedName,
  getPhoto,
  onCancel,
  onDone,
}: {
  /** Another one when another face was pointed at. */
  face: object;
  sessionId: string;
  /** The upper right corner of what is cut out. */
  anchor: { x: number; y: number };
  recognisedName: string | undefined;
  /** The cut-out as base64. */
  getPhoto: () => string;
  onCancel: () => void;
  onDone: () => void;
}) {
  const { t } = useTranslation();
  const [view, setView] = useState<View>('search');
  const [typed, setTyped] = useState<string | null>(null);
  const [at, setAt] = useState(0);
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<{ of: unknown; otherwise: TextKey } | null>(null);
  const created = useRef<{ face: object; person: PersonWire } | null>(null);
  const panel = useRef<HTMLDivElement>(null);

  const text = typed ?? recognisedName ?? '';
  const name = text.trim();
  const people = useLoaded('people', () => invoke('people:list', {}), anySession).value?.people;
  const matches = matchPeople(people ?? [], name);
  const attached = useAttachedPeople(sessionId);

  const kind = typeof view === 'string' ? view : 'confirm';
  // biome-ignore lint/correctness/useExhaustiveDependencies: each view begins at its first control
  useEffect(() => {
    panel.current?.querySelector<HTMLElement>('input, button')?.focus({ preventScroll: true });
  }, [kind]);

  const show = (next: View) => {
    setView(next);
    setFailure(null);
    setAt(0);
  };
  const run = async (otherwise: TextKey, steps: () => Promise<void>) => {
    if (isBusy) return;
    setIsBusy(true);
    setFailure(null);
    try {
      await steps();
      onDone();
    } catch (error) {
      setFailure({ of: error, otherwise });
    }
    setIsBusy(false);
  };
  const mention = ({ id: personId, name }: PersonWire) =>
    invoke('mentions:create', { sessionId, kind: 'person', name, personId });
  const link = (person: PersonWire, withPhoto: boolean) =>
    run('review.tag.linkFailed', async () => {
      if (withPhoto) await invoke('people:update', { id: person.id, photoBase64: getPhoto() });
      if (!attached.has(person.id)) await mention(person);
    });
  const create = () => {
    if (!name) return;
    void run('review.tag.createFailed', async () => {
      // A try that failed half-way has left the person in the directory: one is enough.
      let person = created.current?.face === face ? created.current.person : null;
      if (!person) {
        ({ person } = await invoke('people:create', { name, photoBase64: getPhoto() }));
      } else if (person.name !== name) {
        ({ person } = await invoke('people:update', { id: person.id, name }));
      }
      created.current = { face, person };
      try {
        await mention(person);
      } catch (error) {
        sessionsBus.emit(sessionId);
        throw error;
      }
    });
  };
  const pick = (person: PersonWire | undefined) => {
    if (!person || isBusy) return;
    if (!person.photoFile && !attached.has(person.id)) return void link(person, true);
    try {
      show({ person, withPhoto: !person.photoFile, photo: getPhoto() });
    } catch (error) {
      setFailure({ of: error, otherwise: 'review.tag.linkFailed' });
    }
  };

  const onSearchKey = (event: KeyboardEvent) => {
    const { length } = matches;
    if (length === 0) return;
    if (event.key === 'Enter' || (event.key === 'Tab' && !event.shiftKey)) {
      pick(matches[at] ?? matches[0]);
    } else if (event.key === 'ArrowDown') setAt((at + 1) % length);
    else if (event.key === 'ArrowUp') setAt((at - 1 + length) % length);
    else return;
    event.preventDefault();
  };
  const field = {
    value: text,
    maxLength: 256,
    readOnly: isBusy,
    onChange: ({ target }: { target: HTMLInputElement }) => {
      setTyped(target.value);
      setAt(0);
    },
  };
  const back = (to: View) => (
    <Button variant="ghost" size="xs" disabled={isBusy} onClick={() => show(to)}>
      {t('common.back')}
    </Button>
  );
  const failed = failure && <FailureLine {...failure} />;
  return (
    <div
      ref={panel}
      className={styles.menu}
      style={{ '--x': `${anchor.x}px`, '--y': `${anchor.y}px` }}
      data-view={kind}
    >
      {view === 'search' && (
        <>
          <h2>{t('review.tag.tagExistingHeader')}</h2>
          <Input
            {...field}
            placeholder={t('review.tag.searchPlaceholder')}
            aria-label={t('review.tag.searchPlaceholder')}
            onKeyDown={onSearchKey}
          />
          {people && matches.length === 0 && (
            <p>{t(people.length === 0 ? 'review.tag.directoryEmpty' : 'review.tag.noMatch')}</p>
          )}
          <ul>
            {matches.map((person, index) => (
              <li key={person.id}>
                <button
                  type="button"
                  tabIndex={-1}
                  title={person.name}
                  data-chosen={index === at || undefined}
                  disabled={isBusy}
                  onPointerMove={() => setAt(index)}
                  onClick={() => pick(person)}
                >
                  <PersonChip name={person.name} photoFile={person.photoFile} />
                  {attached.has(person.id) && (
                    <>
                      <small>{t('review.tag.inMeeting')}</small>
                      <em>{t('review.tag.updateQ')}</em>
                    </>
                  )}
                </button>
              </li>
            ))}
          </ul>
          {failed}
          <footer>
            {back('pick')}
            {name && (
              <Button
                variant="neutral"
                size="xs"
                title={t('review.tag.createWithPhotoTooltip')}
                disabled={isBusy}
                onClick={create}
              >
                <span>{isBusy ? t('common.saving') : t('review.tag.createNamed', { name })}</span>
              </Button>
            )}
          </footer>
        </>
      )}
      {view === 'pick' && (
        <>
          <button type="button" data-slot="dropdown-menu-item" onClick={() => show('search')}>
            {t('review.tag.tagExisting')}
          </button>
          <button type="button" data-slot="dropdown-menu-item" onClick={() => show('create')}>
            {t('review.tag.createNew')}
          </button>
          <hr data-slot="dropdown-menu-separator" />
          <button type="button" data-slot="dropdown-menu-item" onClick={onCancel}>
            {t('common.cancel')}
          </button>
        </>
      )}
      {view === 'create' && (
        <>
          <h2>{t('review.tag.newPersonFromCrop')}</h2>
          <Input
            {...field}
            placeholder={t('review.tag.namePlaceholder')}
            aria-label={t('review.tag.namePlaceholder')}
            onKeyDown={({ key }) => key === 'Enter' && create()}
          />
          {failed}
          <footer>
            {back('pick')}
            <Button size="xs" disabled={isBusy || !name} onClick={create}>
              {t(isBusy ? 'common.saving' : 'common.save')}
            </Button>
          </footer>
        </>
      )}
      {typeof view === 'object' && (
        <ConfirmPanel
          {...view}
          isAttached={attached.has(view.person.id)}
          isBusy={isBusy}
          onChange={(withPhoto) => setView({ ...view, withPhoto })}
          onCommit={() => void link(view.person, view.withPhoto)}
          back={back('search')}
        >
          {failed}
        </ConfirmPanel>
      )}
    </div>
  );
}

function ConfirmPanel({
  person,
  withPhoto,
  photo,
  isAttached,
  isBusy,
  onChange,
  onCommit,
  back,
  children,
}: {
  person: PersonWire;
  withPhoto: boolean;
  photo: string;
  isAttached: boolean;
  isBusy: boolean;
  onChange: (withPhoto: boolean) => void;
  onCommit: () => void;
  back: React.ReactNode;
  children: React.ReactNode;
}) {
  const { t } = useTranslation();
  const doneText = withPhoto ? 'review.tag.updatePhotoNow' : 'common.done';
  const background = (url: string) => ({ backgroundImage: `url("${url}")` });
  return (
    <>
      <div className={styles.who}>
        <PersonChip name={person.name} photoFile={person.photoFile} />
        {isAttached && <small>{t('review.tag.inMeeting')}</small>}
      </div>
      <p>{t(isAttached ? 'review.tag.alreadyInMeeting' : 'review.tag.willAdd')}</p>
      <CheckRow
        checked={withPhoto}
        disabled={isBusy}
        onChange={({ target }) => onChange(target.checked)}
      >
        {t('review.tag.updatePhoto')}
      </CheckRow>
      <div className={styles.photos}>
        {person.photoFile ? (
          <i style={background(personPhotoUrl(person.photoFile))} />
        ) : (
          <i>{t('review.tag.photoNone')}</i>
        )}
        <Icon name="arrow-right" />
        <i
          style={background(`data:image/jpeg;base64,${photo}`)}
          data-unused={!withPhoto || undefined}
        />
      </div>
      {children}
      <footer>
        {back}
        <Button size="xs" disabled={isBusy} onClick={onCommit}>
          {t(isBusy ? 'common.saving' : isAttached ? doneText : 'review.tag.addToMeeting')}
        </Button>
      </footer>
    </>
  );
}

/** The people whom the session mentions already. */
function useAttachedPeople(sessionId: string): ReadonlySet<string> {
  const { value } = useLoaded(
    sessionId,
    () => invoke('mentions:get', { sessionId }),
    oneSession(sessionId),
  );
  const linked = (value?.mentions?.items ?? []).filter(
    ({ kind, dismissed }) => kind === 'person' && !dismissed,
  );
  return new Set(linked.flatMap(({ personId }) => personId ?? []));
}
