import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import './ui/kit.css';
import './i18n';
import { currentEdition, editionLabel } from '../shared/editions';
import { SIDE_WINDOWS } from './recording/sideWindows';
import { installVrtMode } from './recording/visualTest';
import { windowRole } from './recording/windowRole';
import { App } from './shell/App';
import { applyThemeToDocument, readStoredTheme, themeAttributes } from './shell/theme';
import { systemPrefersDark } from './shell/useTheme';

document.title = editionLabel(currentEdition());

const root = document.getElementById('root');
if (!root) throw new Error('#root not found');

if (new URLSearchParams(location.search).get('vrt') === '1') installVrtMode();
applyThemeToDocument(themeAttributes(readStoredTheme(), systemPrefersDark()));

const Root = SIDE_WINDOWS[windowRole(location.search)] ?? App;
// The page waits for this script before it is painted at all, so the first picture is already right.
flushSync(() => createRoot(root).render(<Root />));
