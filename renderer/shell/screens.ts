// What the main window shows once it has its settings: a script of its own, which loads beside them.
export { SetupWizard } from '../setup/SetupWizard';
export { Shell } from './Shell';
