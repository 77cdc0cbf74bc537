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
  const [arrival, setArrival] = useState<{ lesson: IncomingLesson; number: number } | null>(null);
  const { space } = usePlace();
  const { switchSpace, openSession } = useNavigate();
  const { productMode } = useSettings();
  useEffect(() => {
    const offer = (lesson: IncomingLesson) =>
      setArrival((last) => ({ lesson, number: (last?.number ?? 0) + 1 }));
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
  if (!arrival) return null;
  return (
    <ImportLessonDialog
      // What became of an earlier one has nothing to do with this.
      key={arrival.number}
      lesson={arrival.lesson}
      onClose={() => setArrival(null)}
      onOpenSession={(sessionId) => {
        setArrival(null);
        if (space !== 'study' && !lockedSpace(productMode)) switchSpace('study');
        openSession(sessionId);
      }}
    />
  );
}
