import { z } from 'zod';
import { EnrichedRelationWire, RelationTypeWire, RelationWire } from '../records';
import { EntityKind, RelationProperties, RelationType } from '../relations';
import { Id, SessionStatus } from '../session';
import { Count, Done, Empty } from './common';

const DirectoryRecord = z.object({
  id: z.string(),
  name: z.string(),
  aliases: z.array(z.string()).optional(),
  notes: z.string().optional(),
  // Only people have one.
  email: z.string().optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
});

// The picture is the name of a file in the folder of that kind of record.
export const PersonWire = DirectoryRecord.extend({ photoFile: z.string().optional() });
export type PersonWire = z.infer<typeof PersonWire>;

export const OrganisationWire = DirectoryRecord.extend({ logoFile: z.string().optional() });
export type OrganisationWire = z.infer<typeof OrganisationWire>;

export const ProjectWire = DirectoryRecord.extend({ coverFile: z.string().optional() });
export type ProjectWire = z.infer<typeof ProjectWire>;

const SessionRef = z.object({
  sessionId: z.string(),
  sessionTitle: z.string(),
  startedAt: z.string(),
  status: SessionStatus,
});

/** A session in which somebody or something of the directory came up. */
export const MentioningSession = SessionRef.extend({ mentionCount: Count });
export type MentioningSession = z.infer<typeof MentioningSession>;

export const DirectoryMention = SessionRef.extend({
  mentionId: z.string(),
  name: z.string(),
  aliases: z.array(z.string()).optional(),
  sources: z.array(z.string()),
  dismissed: z.boolean().optional(),
});
export type DirectoryMention = z.infer<typeof DirectoryMention>;

const OtherPerson = z.object({
  personId: z.string(),
  name: z.string(),
  photo: z.string().optional(),
});

/** All that is known of one record: where it came up, and whom and what it is tied to. */
export const EntityProfile = z.object({
  entity: z.discriminatedUnion('kind', [
    z.object({ kind: z.literal('person'), person: PersonWire }),
    z.object({ kind: z.literal('organisation'), organisation: OrganisationWire }),
    z.object({ kind: z.literal('project'), project: ProjectWire }),
  ]),
  sessions: z.array(MentioningSession),
  mentions: z.array(DirectoryMention.extend({ personId: z.string().optional() })),
  relations: z.array(EnrichedRelationWire),
  coMeetingPeople: z.array(OtherPerson.extend({ sharedSessions: Count })),
  // Met through one of them, and not related directly.
  secondDegreePeople: z.array(
    OtherPerson.extend({
      via: z.object({
        bridgeKind: z.literal('person'),
        bridgeId: z.string(),
        bridgeName: z.string(),
      }),
    }),
  ),
});
export type EntityProfile = z.infer<typeof EntityProfile>;

export const DirectoryAggregate = z.object({
  meetings: Count,
  relations: Count,
  people: Count,
  lastActivityAt: z.string().nullable(),
});
export type DirectoryAggregate = z.infer<typeof DirectoryAggregate>;

const NewRecord = z.object({
  name: z.string().min(1).max(256),
  aliases: z.array(z.string().min(1).max(256)).optional(),
  notes: z.string().max(4096).optional(),
});

/** null removes what is stored; absent keeps it. */
const ChangedRecord = z.object({
  id: Id,
  name: NewRecord.shape.name.optional(),
  aliases: NewRecord.shape.aliases,
  notes: z.string().max(4096).nullish(),
});

/** In a change: absent keeps the picture, empty removes it. */
const PictureBase64 = z.string().optional();

const ById = z.object({ id: Id });

const OnePerson = z.object({ person: PersonWire });
const OneOrganisation = z.object({ organisation: OrganisationWire });
const OneProject = z.object({ project: ProjectWire });

const RelationTypeText = RelationType.pick({
  name: true,
  forwardVerb: true,
  inverseVerb: true,
  properties: true,
  description: true,
  color: true,
  symmetric: true,
});

const OneRelationType = z.object({ relationType: RelationTypeWire });

export const directory = {
  'people:list': { input: Empty, output: z.object({ people: z.array(PersonWire) }) },
  'people:get': {
    input: ById,
    output: z.object({
      person: PersonWire,
      sessions: z.array(MentioningSession),
      mentions: z.array(DirectoryMention),
    }),
  },
  'people:create': {
    input: NewRecord.extend({ email: z.string().max(320).optional(), photoBase64: PictureBase64 }),
    output: OnePerson,
  },
  'people:update': {
    input: ChangedRecord.extend({
      email: z.string().max(320).nullish(),
      photoBase64: PictureBase64,
    }),
    output: OnePerson,
  },
  'people:delete': { input: ById, output: Done },

  'organisations:list': {
    input: Empty,
    output: z.object({ organisations: z.array(OrganisationWire) }),
  },
  'organisations:create': {
    input: NewRecord.extend({ logoBase64: PictureBase64 }),
    output: OneOrganisation,
  },
  'organisations:update': {
    input: ChangedRecord.extend({ logoBase64: PictureBase64 }),
    output: OneOrganisation,
  },
  'organisations:delete': { input: ById, output: Done },

  'projects:list': { input: Empty, output: z.object({ projects: z.array(ProjectWire) }) },
  'projects:create': {
    input: NewRecord.extend({ coverBase64: PictureBase64 }),
    output: OneProject,
  },
  'projects:update': {
    input: ChangedRecord.extend({ coverBase64: PictureBase64 }),
    output: OneProject,
  },
  'projects:delete': { input: ById, output: Done },

  'entity:profile': { input: z.object({ kind: EntityKind, id: Id }), output: EntityProfile },
  'entities:aggregates': {
    input: z.object({ kind: EntityKind.exclude(['person']) }),
    // By the record's id.
    output: z.object({ aggregates: z.record(z.string(), DirectoryAggregate) }),
  },

  'relations:list': {
    input: z.object({
      entityKind: EntityKind,
      // Without one: those of all records of the kind, which don't name the meetings shared.
      entityId: Id.optional(),
    }),
    output: z.object({ relations: z.array(EnrichedRelationWire) }),
  },
  'relations:create': {
    input: z.object({
      type: Id,
      aKind: EntityKind,
      aId: Id,
      bKind: EntityKind,
      bId: Id,
      properties: RelationProperties.optional(),
    }),
    output: z.object({ relation: RelationWire }),
  },
  'relations:update': {
    input: z.object({ id: Id, properties: RelationProperties.optional() }),
    output: z.object({ relation: RelationWire }),
  },
  'relations:delete': { input: ById, output: Done },

  'relationTypes:list': {
    input: Empty,
    output: z.object({ relationTypes: z.array(RelationTypeWire) }),
  },
  'relationTypes:create': {
    input: RelationTypeText.extend(RelationType.pick({ id: true, aKind: true, bKind: true }).shape),
    output: OneRelationType,
  },
  // The two kinds that a type joins are settled when it is made.
  'relationTypes:update': {
    input: RelationTypeText.partial().extend({ id: Id }),
    output: OneRelationType,
  },
  'relationTypes:delete': { input: ById, output: Done },
};
