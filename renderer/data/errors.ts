import { messageOf } from '../../shared/messageOf';

/** What a failure says to the user: an error of the main process arrives with the request's name before it. */
export function errorText(failure: unknown): string {
  const text = messageOf(failure);
  return text.replace(/^Error invoking remote method '[^']*':\s*/i, '').replace(/^Error:\s*/i, '');
}
