import { z } from 'zod';
import {
  AllPermissionStatuses,
  AppInfo,
  PermissionKind,
  PermissionStatus,
  UpdateState,
} from '../records';
import { LanguageCode, LlmConfig, Settings } from '../settings';
import { Empty } from './common';

/** The stored key of a language model passes in neither direction; `llm:setConfig` changes it. */
const SettingsWithoutKey = Settings.extend({
  llm: LlmConfig.omit({ openaiApiKeyEncrypted: true }).optional(),
});

const ChosenFile = z.object({ filePath: z.string().nullable() });

export const app = {
  'app:getInfo': { input: Empty, output: AppInfo },
  'app:ping': {
    input: z.object({ message: z.string().min(1).max(1024) }),
    output: z.object({ echo: z.string(), receivedAt: z.int() }),
  },

  'permissions:getStatus': { input: Empty, output: AllPermissionStatuses },
  'permissions:request': {
    input: z.object({ kind: PermissionKind }),
    output: z.object({ kind: PermissionKind, status: PermissionStatus }),
  },
  'permissions:openSettings': { input: z.object({ kind: PermissionKind }), output: Empty },
  'permissions:relaunch': { input: Empty, output: Empty },

  'settings:get': { input: Empty, output: SettingsWithoutKey },
  'settings:set': { input: SettingsWithoutKey, output: SettingsWithoutKey },
  'locale:suggest': {
    input: Empty,
    output: z.object({ languages: z.array(LanguageCode).min(1) }),
  },

  'dialog:openMedia': { input: Empty, output: ChosenFile },
  'dialog:openDocument': { input: z.object({}), output: ChosenFile },
  'dialog:openAnkiDeck': { input: z.object({}), output: ChosenFile },
  'dialog:openLesson': {
    input: z.object({ kind: z.enum(['file', 'folder']).optional() }),
    output: ChosenFile,
  },

  // Tells the menu whether a session's page is open.
  'ui:setSessionContext': { input: z.object({ open: z.boolean() }), output: Empty },
  'ui:setZoomFactor': {
    input: z.object({ factor: z.number().min(0.25).max(3) }),
    output: z.object({ factor: z.number() }),
  },
  'ui:getZoomFactor': { input: Empty, output: z.object({ factor: z.number() }) },

  'update:status': { input: Empty, output: UpdateState },
  'update:check': { input: Empty, output: Empty },
  'update:download': { input: Empty, output: Empty },
  'update:install': { input: Empty, output: Empty },
};
