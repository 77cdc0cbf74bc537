import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import './ui/kit.css';
import './data/i18n';
import { currentEdition, editionLabel } from '../shared/editions';
import { windowRole } from '../shared/windowRole';
import { SIDE_WINDOWS } from './recording/sideWindows';
import { installVrtMode } from './recording/visualTest';
import { App } from './shell/App';

document.title = editionLabel(currentEdition());

const root = document.getElementById('root');
if (!root) throw new Error('#root not found');

if (new URLSearchParams(location.search).get('vrt') === '1') installVrtMode();

const loadSideWindow = SIDE_WINDOWS[windowRole(location.search)];
if (loadSideWindow) {
  void loadSideWindow().then((SideWindow) => createRoot(root).render(<SideWindow />));
} else {
  // At once, so that nothing is painted between the line that stands on the page and the same one of ours.
  flushSync(() => createRoot(root).render(<App />));
}
