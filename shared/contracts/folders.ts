import { z } from 'zod';
import { DynamicMatchWire, FolderWire } from '../records';
import { EntityKind } from '../relations';
import { Id, Space } from '../session';
import { HexColor } from '../settings';
import { Count, Done, Empty, OfSession } from './common';

const FolderName = z.string().min(1).max(128);

const OfFolder = z.object({ folderId: Id });

const OneFolder = z.object({ folder: FolderWire });

const Fields = z.record(z.string(), z.string());

/** Items of one kind over all sessions of a case, for its overview. */
export const DashboardSection = z.object({
  id: z.string(),
  artifactTypeId: z.string(),
  // Before the list was cut.
  total: Count,
  items: z.array(
    z.object({
      // "<sessionId>:<itemId>"
      key: z.string(),
      sessionId: z.string(),
      sessionTitle: z.string(),
      fields: Fields,
      sources: z.array(z.string()).optional(),
    }),
  ),
});
export type DashboardSection = z.infer<typeof DashboardSection>;

/** What a course's sessions hold of one artifact type. */
export const StudyGroup = z.object({
  artifactTypeId: z.string(),
  items: z.array(
    z.object({
      // "<sessionId>-<extractionId>-<itemId>"
      id: z.string(),
      fields: Fields,
      sessionId: z.string(),
      sessionTitle: z.string(),
      atSec: z.number().nonnegative().optional(),
      sources: z.array(z.string()).optional(),
    }),
  ),
});
export type StudyGroup = z.infer<typeof StudyGroup>;

export const GraphNode = z.object({
  // "session:<sessionId>", "<artifactTypeId>:<label>", "entity:<kind>:<id>" or "entity:<kind>~<name>"
  id: z.string(),
  kind: z.enum(['session', 'artifact', 'entity']),
  label: z.string(),
  sessionIds: z.array(z.string()).min(1),
  artifactTypeId: z.string().optional(),
  entityKind: EntityKind.optional(),
  detail: z.string().optional(),
  // A place in `seekSessionId`.
  atSec: z.number().optional(),
  seekSessionId: z.string().optional(),
});
export type GraphNode = z.infer<typeof GraphNode>;

export const GraphLink = z.object({
  source: z.string(),
  target: z.string(),
  // Absent between a session and what occurs in it.
  relation: z.string().optional(),
});
export type GraphLink = z.infer<typeof GraphLink>;

export const FolderGraph = z.object({
  nodes: z.array(GraphNode),
  links: z.array(GraphLink),
  sessionCount: Count,
});
export type FolderGraph = z.infer<typeof FolderGraph>;

export const folders = {
  'folders:list': { input: Empty, output: z.object({ folders: z.array(FolderWire) }) },
  'folders:create': {
    input: z.object({
      name: FolderName,
      kind: z.enum(['manual', 'dynamic']),
      space: Space,
      sessionIds: z.array(Id).optional(),
      match: DynamicMatchWire.optional(),
      parentId: Id.nullish(),
    }),
    output: OneFolder,
  },
  'folders:move': {
    // null: the top level.
    input: z.object({ folderId: Id, parentId: Id.nullable() }),
    output: OneFolder,
  },
  'folders:rename': { input: z.object({ folderId: Id, name: FolderName }), output: OneFolder },
  'folders:delete': { input: OfFolder, output: Done },
  'folders:addSession': { input: z.object({ folderId: Id, sessionId: Id }), output: OneFolder },
  'folders:removeSession': { input: z.object({ folderId: Id, sessionId: Id }), output: OneFolder },
  'folders:update': {
    input: z.object({ folderId: Id, match: DynamicMatchWire }),
    output: OneFolder,
  },
  'folders:setColor': {
    input: z.object({ folderId: Id, color: HexColor.nullable() }),
    output: OneFolder,
  },
  'folders:setDefaultLens': {
    // null: the parent folder's lens.
    input: z.object({ folderId: Id, lensId: Id.nullable() }),
    output: OneFolder,
  },
  'folders:setAllowedLenses': {
    input: z.object({ folderId: Id, lensIds: z.array(Id).max(32) }),
    output: OneFolder,
  },
  'folders:lensConfig': {
    input: OfSession,
    output: z.object({ defaultLensId: z.string().nullable(), allowedLensIds: z.array(z.string()) }),
  },

  'folder:dashboard': {
    input: z.strictObject({ folderId: Id }),
    output: z.object({ sections: z.array(DashboardSection) }),
  },
  'folder:study': {
    input: OfFolder,
    output: z.object({ groups: z.array(StudyGroup), sessionCount: Count }),
  },
  'folder:graph': { input: OfFolder, output: FolderGraph },
};
