import type { ComponentType } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import './ui/kit.css';
import { currentEdition, editionLabel } from '../shared/editions';
import { windowRole } from '../shared/windowRole';
import { firstWords } from './data/i18n';
import { SIDE_WINDOWS } from './recording/sideWindows';
import { installVrtMode } from './recording/visualTest';
import { App } from './shell/App';
import { keepFocusIn } from './ui/focus';

document.title = editionLabel(currentEdition());

const root = document.getElementById('root');
if (!root) throw new Error('#root not found');

if (new URLSearchParams(location.search).get('vrt') === '1') installVrtMode();

async function showSideWindow(load: () => Promise<ComponentType>, root: HTMLElement) {
  const [SideWindow] = await Promise.all([load(), firstWords]);
  createRoot(root).render(<SideWindow />);
}

// At once, so that nothing is painted between the line that stands on the page and the same one of ours.
function showApp(root: HTMLElement) {
  keepFocusIn(root);
  flushSync(() => createRoot(root).render(<App />));
}

const loadSideWindow = SIDE_WINDOWS[windowRole(location.search)];
if (loadSideWindow) void showSideWindow(loadSideWindow, root);
else if (firstWords) void firstWords.then(() => showApp(root));
else showApp(root);
