import type { Settings } from '../../shared/settings';
import { patchSettings } from '../data/settings';
import { type Attempts, useAttempts } from '../data/useAttempts';

/** Saves changes at once. A section shows the settings themselves, so a change that fails is taken back. */
export function useSaving(
  restMs?: number,
): [save: (patch: Partial<Settings>) => void, saving: Attempts] {
  const saving = useAttempts();
  return [(patch) => void saving.attempt(() => patchSettings(patch, restMs)), saving];
}
