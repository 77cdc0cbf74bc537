import { unregisterAll } from '../../core/ipc';
import { registerAppHandlers } from './app';

/** Registers every request that the windows may send, one registrar for each area. */
export function registerAllIpcHandlers(): void {
  unregisterAll();
  registerAppHandlers();
}
