import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { levelProgress, localDayKey, streakView } from '../../shared/gamification';
import { useGamification } from '../data/gamification';
import { useNavigate } from '../data/navigation';
import { sessionsBus } from '../data/sessionsBus';
import { useSpaceFolders } from '../data/useFolders';
import { Button } from '../ui/Button';
import { BadgeShelf } from './home/BadgeShelf';
import { CoursesStrip } from './home/CoursesStrip';
import { LeagueCard } from './home/LeagueCard';
import { Ledger } from './home/LedgerEntry';
import { DailyGoalRing, LevelRing, StreakFlame } from './home/ProgressFigures';
import { QuestList } from './home/QuestList';
import { StudyLauncher } from './home/StudyLauncher';
import { ThemeHintCard } from './home/ThemeHintCard';
import { AddMaterialDialog } from './material/AddMaterialDialog';
import { NewCardDialog } from './material/NewCardDialog';
import styles from './StudyHome.module.css';

const HINT_FROM_LEVEL = 2;

/** The landing page of the study space: how far one has come, and what to study next. */
export function StudyHomeView() {
  const { t } = useTranslation();
  const { profile } = useGamification();
  const courses = useSpaceFolders();
  const { open, openFolder } = useNavigate();
  const [isAdding, setIsAdding] = useState(false);
  const [isWritingCard, setIsWritingCard] = useState(false);
  if (!profile) return <p className="boot page-loading">{t('common.loading')}</p>;

  const { streak, todayStats, dailyGoal } = profile;
  const progress = levelProgress(profile.totalXp);
  return (
    <div className={`page ${styles.home}`}>
      <section className={styles.hero}>
        <div>
          <h1>{t('gamification.home.greeting')}</h1>
          <p>{t('gamification.home.subtitle')}</p>
        </div>
        <div className={styles.figures}>
          <LevelRing {...progress} />
          <StreakFlame
            current={streakView(streak, localDayKey()).displayCurrent}
            longest={streak.longest}
            freezes={streak.freezes}
          />
          <DailyGoalRing xpEarned={todayStats.xpEarned} dailyGoal={dailyGoal} />
        </div>
      </section>
      <StudyLauncher courses={courses} onOpenProgress={() => open({ kind: 'study-progress' })}>
        <Button variant="outline" size="sm" onClick={() => setIsWritingCard(true)}>
          {t('study.newCard.newCardButton')}
        </Button>
      </StudyLauncher>
      {progress.level >= HINT_FROM_LEVEL && <ThemeHintCard />}
      <Ledger>
        <LeagueCard />
        <QuestList quests={profile.quests} />
        <CoursesStrip
          courses={courses}
          onOpenCourse={openFolder}
          onAddMaterial={() => setIsAdding(true)}
        />
        <BadgeShelf owned={profile.badges} />
      </Ledger>
      <NewCardDialog
        open={isWritingCard}
        onOpenChange={setIsWritingCard}
        onCreated={() => sessionsBus.emit()}
      />
      <AddMaterialDialog
        open={isAdding}
        onOpenChange={setIsAdding}
        onDone={({ folderId }) => {
          setIsAdding(false);
          openFolder(folderId);
        }}
      />
    </div>
  );
}
