import { createRoot } from 'react-dom/client';
import '../data/i18n';
import { useRecording, useRecordingNotices } from './context';
import { RecordingProvider } from './RecordingProvider';

/** For tests: run in a window of the program, this puts its recording context within their reach. */
function Reach() {
  Object.assign(window, { recording: useRecording(), notices: useRecordingNotices() });
  return null;
}

const root = document.body.appendChild(document.createElement('div'));
createRoot(root).render(
  <RecordingProvider>
    <Reach />
  </RecordingProvider>,
);
