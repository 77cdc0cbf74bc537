import type { Space } from '../../../shared/session';

/** Among which chunks is searched, as the statements take it. */
export interface Among {
  kinds: string;
  space: Space | null;
  sessionIds: string | null;
}

/** What holds for a session `s` that may be found. */
export const IS_AMONG = `(@space IS NULL OR s.space = @space)
  AND (@sessionIds IS NULL OR s.session_id IN (SELECT value FROM json_each(@sessionIds)))`;
