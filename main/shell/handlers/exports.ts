import { emailSummary, emailSummaryToSelf } from '../../cloud/emailSummary';
import { registerHandler } from '../../core/ipc';
import { exportIcsFile, exportWordDoc } from '../exports/saveExport';

/** What leaves Orbelo for another program. */
export function registerExportHandlers(): void {
  registerHandler('session:emailSummary', emailSummary);
  registerHandler('session:emailSummaryToSelf', ({ sessionId }) => emailSummaryToSelf(sessionId));
  registerHandler('session:exportWord', exportWordDoc);
  registerHandler('session:exportIcs', exportIcsFile);
}
