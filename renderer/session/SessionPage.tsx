import { invoke } from '../data/bridge';
import { oneSession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { SessionDetail } from './SessionDetail';

/** Reads the session of a view; each session gets a page of its own. */
export function SessionPage({ sessionId, seekSec }: { sessionId: string; seekSec?: number }) {
  const { value: item, error } = useLoaded(
    sessionId,
    () => invoke('sessions:get', { sessionId }),
    oneSession(sessionId),
  );
  if (error) {
    return (
      <div className="page">
        <FailureLine of={error} />
      </div>
    );
  }
  if (!item) return <div className="page page-loading">loading session…</div>;
  return <SessionDetail key={sessionId} item={item} seekSec={seekSec} />;
}
