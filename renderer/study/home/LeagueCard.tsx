import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { can } from '../../../shared/editions';
import type { BadgeTier } from '../../../shared/gamification';
import type { LeagueEntry, LeagueRef } from '../../../shared/records';
import { invoke } from '../../data/bridge';
import { comingBack } from '../../data/gamification';
import { nothing } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';
import { CopyButton } from '../../parts/CopyButton';
import { FailureLine } from '../../parts/FailureLine';
import { ToolButton } from '../../parts/ToolButton';
import { Button } from '../../ui/Button';
import { leadFocusTo, moveFocusOn } from '../../ui/focus';
import { Icon } from '../../ui/Icon';
import { ErrorLine } from '../../ui/messages';
import { BadgeMedallion } from '../BadgeMedallion';
import styles from './LeagueCard.module.css';
import { LeagueDialog } from './LeagueDialog';
import { LedgerEntry } from './LedgerEntry';

/** How the user and their friends stand in the race for this week's XP. */
export function LeagueCard() {
  return can('social') ? <Leagues /> : null;
}

function Leagues() {
  const { t } = useTranslation();
  const { value: state, readAgain } = useLoaded('leagues', () => invoke('social:get', {}), nothing);
  const [chosen, setChosen] = useState<string | null>(null);
  const [isDialogOpen, setIsDialogOpen] = useState(false);
  const leagues = state?.leagues ?? [];
  const active = leagues.find(({ code }) => code === chosen) ?? leagues[0];

  const show = async (code: string | null) => {
    hasMoved.current = true;
    await readAgain();
    setChosen(code);
  };
  // With the first league, and with the last one, the button goes that was pressed.
  const card = useRef<HTMLDivElement>(null);
  const hasMoved = useRef(false);
  const hasLeague = active !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever that changes
  useEffect(() => {
    if (hasMoved.current) leadFocusTo(card.current?.querySelector('button'));
  }, [hasLeague]);
  return (
    <div ref={card} className={styles.card}>
      {active ? (
        <League
          league={active}
          onLeft={() => {
            // The same key, held a moment too long, would leave the next league as well.
            moveFocusOn(card.current, card.current?.querySelector('button'));
            void show(null);
          }}
          onJoinAnother={() => setIsDialogOpen(true)}
        >
          {leagues.length > 1 && (
            <div className={styles.choice}>
              {leagues.map(({ code, name }) => (
                <Button
                  key={code}
                  variant={code === active.code ? 'secondary' : 'ghost'}
                  size="xs"
                  aria-pressed={code === active.code}
                  title={name}
                  onClick={() => setChosen(code)}
                >
                  {name}
                </Button>
              ))}
            </div>
          )}
        </League>
      ) : (
        <LedgerEntry title={t('gamification.league.title')}>
          <div className={styles.pitch}>
            <p>{t('gamification.league.emptyPitch')}</p>
            <Button variant="neutral" size="sm" onClick={() => setIsDialogOpen(true)}>
              <Icon name="users" />
              {t('gamification.league.joinOrCreate')}
            </Button>
          </div>
        </LedgerEntry>
      )}
      <LeagueDialog
        open={isDialogOpen}
        onOpenChange={setIsDialogOpen}
        defaultName={state?.displayName ?? ''}
        onJoined={({ code }) => void show(code)}
      />
    </div>
  );
}

function League({
  league: { code, name },
  onLeft,
  onJoinAnother,
  children,
}: {
  league: LeagueRef;
  onLeft: () => void;
  onJoinAnother: () => void;
  children: React.ReactNode;
}) {
  const { t } = useTranslation();
  const [isLoading, setIsLoading] = useState(false);
  const load = async () => {
    setIsLoading(true);
    try {
      const answer = await invoke('social:league', { code });
      // The last ranking stays on screen.
      if (!answer.ok) throw new Error(answer.error);
      return answer.ranking;
    } finally {
      setIsLoading(false);
    }
  };
  const { value: ranking, error, readAgain } = useLoaded(code, load, comingBack);
  const [notLeft, setNotLeft] = useState<{ code: string; failure: unknown } | null>(null);
  const leave = () =>
    invoke('social:leave', { code }).then(onLeft, (failure) => setNotLeft({ code, failure }));
  return (
    <LedgerEntry
      title={t('gamification.league.title')}
      tool={
        <ToolButton
          icon="refresh"
          iconClass={isLoading ? 'icon-spin' : undefined}
          title={t('gamification.league.refresh')}
          onClick={() => void readAgain()}
        />
      }
    >
      {children}
      {error === 'no_identity' ? (
        <p className={styles.signedOut}>{t('gamification.league.signedOut')}</p>
      ) : (
        error && !ranking && <ErrorLine>{t('gamification.league.error')}</ErrorLine>
      )}
      {ranking && (
        <ol className={styles.ranking} aria-label={name}>
          {ranking.entries.map((entry, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a place is what a row stands for
            <Racer key={index} place={index + 1} {...entry} />
          ))}
        </ol>
      )}
      {notLeft?.code === code && <FailureLine of={notLeft.failure} />}
      <footer className={styles.foot}>
        <code>{code}</code>
        <CopyButton getText={() => code} title={t('gamification.league.copyCode')} />
        <Button variant="ghost" size="xs" onClick={onJoinAnother}>
          {t('gamification.league.joinAnother')}
        </Button>
        <ToolButton
          icon="leave"
          title={t('gamification.league.leave')}
          // A double click would leave the next league as well.
          onClick={({ detail }) => detail < 2 && leave()}
        />
      </footer>
    </LedgerEntry>
  );
}

/** Of the first three places. */
const RANK_TIER: Record<number, BadgeTier> = { 1: 'gold', 2: 'silver', 3: 'bronze' };

function Racer({ place, displayName, xp, streak, isMe }: LeagueEntry & { place: number }) {
  const { t, i18n } = useTranslation();
  const tier = RANK_TIER[place];
  return (
    <li data-me={isMe || undefined}>
      {tier ? (
        <BadgeMedallion icon={place === 1 ? 'crown' : 'medal'} tier={tier} />
      ) : (
        <span className={styles.place}>{place}</span>
      )}
      <b title={displayName}>
        {displayName} {isMe && <i>{t('gamification.league.you')}</i>}
      </b>
      <span className={styles.streak}>
        {streak > 0 && (
          <>
            <Icon name="flame" className="icon-solid" />
            {streak}
          </>
        )}
      </span>
      <span>
        {xp.toLocaleString(i18n.language)} <small>XP</small>
      </span>
    </li>
  );
}
