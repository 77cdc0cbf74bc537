import { useEffect, useState } from 'react';
import type { EventPayload } from '../../shared/events';
import { invoke, subscribe } from '../data/bridge';
import { useNavigate, usePlace } from '../data/navigation';
import { useSettings } from '../data/settings';
import { lockedSpace } from '../data/space';
import { lazily } from '../ui/lazily';

export type IncomingLesson =
  | ({ kind: 'share' } & EventPayload<'share:incoming'>)
  | ({ kind: 'file' } & EventPayload<'lesson:openFile'>);

const ImportLessonDialog = lazily(
  async () => (await import('./ImportLessonDialog')).ImportLessonDialog,
);

/** Offers each lesson that is opened from outside: by its link, or as a file. */
export function IncomingLessons() {
  const [arrivals, setArrivals] = useState<{ lesson: IncomingLesson; number: number }[]>([]);
  const { space } = usePlace();
  const { switchSpace, openSession } = useNavigate();
  const { productMode } = useSettings();
  useEffect(() => {
    let number = 0;
    const offer = (lesson: IncomingLesson) => {
      const arrival = { lesson, number: ++number };
      // Who opens a lesson once more is asked anew, and once.
      setArrivals((earlier) => [
        ...earlier.filter((one) => sourceOf(one.lesson) !== sourceOf(lesson)),
        arrival,
      ]);
    };
    const stops = [
      subscribe('share:incoming', (lesson) => offer({ kind: 'share', ...lesson })),
      subscribe('lesson:openFile', (lesson) => offer({ kind: 'file', ...lesson })),
    ];
    // The main process keeps what has come before somebody listens.
    invoke('share:pending', {}).catch(() => {});
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  // Several files can be opened at once: they are offered one after another, the last one first.
  return arrivals.map(({ lesson, number }, index) => {
    const close = () => setArrivals((now) => now.filter((one) => one.number !== number));
    return (
      <ImportLessonDialog
        key={number}
        lesson={lesson}
        isShown={index === arrivals.length - 1}
        onClose={close}
        onOpenSession={(sessionId) => {
          close();
          if (space !== 'study' && !lockedSpace(productMode)) switchSpace('study');
          openSession(sessionId);
        }}
      />
    );
  });
}

function sourceOf(lesson: IncomingLesson): string {
  return lesson.kind === 'file' ? lesson.path : lesson.shareId;
}
