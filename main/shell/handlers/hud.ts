import { emitEvent, registerHandler } from '../../core/ipc';

/** One window's word for another: the main window's recording context acts, the HUD shows. */
export function registerHudHandlers(): void {
  registerHandler('hud:publishState', (state) => {
    emitEvent('recording:hudState', state);
    return { ok: true };
  });
  registerHandler('recording:control', ({ kind }) => {
    emitEvent('recording:controlRequest', { kind });
    return { ok: true };
  });
}
