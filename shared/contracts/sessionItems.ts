import { z } from 'zod';
import { ExtractionIdWire, VideoNoteWire } from '../records';
import { Id } from '../session';
import { MentionKind } from '../sessionFiles';
import { Count, Done, Generation, OfSession, OutputLanguage } from './common';

export const TaskItemWire = z.object({
  id: z.string(),
  title: z.string(),
  assignee: z.string().optional(),
  deadline: z.string().optional(),
  notes: z.string().optional(),
  // The utterances it was drawn from.
  sources: z.array(z.string()),
  reviewed: z.boolean(),
  done: z.boolean().optional(),
});
export type TaskItemWire = z.infer<typeof TaskItemWire>;

export const DecisionWire = z.object({
  id: z.string(),
  text: z.string(),
  rationale: z.string().optional(),
  sources: z.array(z.string()),
  reviewed: z.boolean(),
});
export type DecisionWire = z.infer<typeof DecisionWire>;

export const MentionItemWire = z.object({
  id: z.string(),
  kind: MentionKind,
  name: z.string(),
  aliases: z.array(z.string()).optional(),
  sources: z.array(z.string()),
  reviewed: z.boolean(),
  dismissed: z.boolean().optional(),
  personId: z.string().optional(),
  organisationId: z.string().optional(),
  projectId: z.string().optional(),
});
export type MentionItemWire = z.infer<typeof MentionItemWire>;

/** An open task of another session in the same folder. */
export const CarriedTask = z.object({
  taskId: z.string(),
  title: z.string(),
  assignee: z.string().optional(),
  deadline: z.string().optional(),
  sourceSessionId: z.string(),
  sourceTitle: z.string(),
  sourceStartedAt: z.string(),
});
export type CarriedTask = z.infer<typeof CarriedTask>;

/** Without an `extractionId` the session's primary reading is meant. */
const OfReading = z.object({ sessionId: Id, extractionId: ExtractionIdWire.optional() });

const Generate = OfReading.extend({ outputLanguage: OutputLanguage.optional() });

const Translate = OfReading.extend({ targetLanguage: z.string().min(1).max(16) });

const TaskList = z.object({ items: z.array(TaskItemWire) });
const DecisionList = z.object({ items: z.array(DecisionWire) });
const MentionList = z.object({ items: z.array(MentionItemWire) });
const ChangedMention = z.object({ mention: MentionItemWire });

const MentionAliases = z.array(z.string().max(256));

export const sessionItems = {
  'summary:generate': {
    input: Generate,
    output: Generation.extend({
      text: z.string(),
      inputTokens: Count.optional(),
      outputTokens: Count.optional(),
    }),
  },
  'summary:get': { input: OfReading, output: z.object({ text: z.string().nullable() }) },
  'summary:translate': {
    input: Translate,
    output: z.object({ text: z.string(), cached: z.boolean() }),
  },
  'summary:update': {
    input: z.object({ sessionId: Id, text: z.string().max(65_536) }),
    output: Done,
  },

  'tasks:generate': { input: Generate, output: Generation.extend(TaskList.shape) },
  'tasks:get': { input: OfReading, output: z.object({ tasks: TaskList.nullable() }) },
  'tasks:translate': { input: Translate, output: TaskList.extend({ cached: z.boolean() }) },
  'tasks:carryOver': { input: OfSession, output: z.object({ items: z.array(CarriedTask) }) },
  'tasks:add': {
    input: z.object({
      sessionId: Id,
      title: z.string().min(1).max(1024),
      assignee: z.string().max(256).optional(),
      deadline: z.string().max(64).optional(),
      notes: z.string().max(4096).optional(),
    }),
    output: Done,
  },
  'tasks:update': {
    input: z.object({
      sessionId: Id,
      taskId: Id,
      // null removes what is stored.
      patch: z.object({
        title: z.string().max(1024).optional(),
        assignee: z.string().max(256).nullish(),
        deadline: z.string().max(64).nullish(),
        notes: z.string().max(4096).nullish(),
        reviewed: z.boolean().optional(),
        done: z.boolean().optional(),
      }),
    }),
    output: Done,
  },
  'tasks:delete': { input: z.object({ sessionId: Id, taskId: Id }), output: Done },

  'decisions:generate': { input: Generate, output: Generation.extend(DecisionList.shape) },
  'decisions:get': {
    input: OfReading,
    output: z.object({ decisions: DecisionList.nullable() }),
  },
  'decisions:translate': {
    input: Translate,
    output: DecisionList.extend({ cached: z.boolean() }),
  },
  'decisions:add': {
    input: z.object({
      sessionId: Id,
      text: z.string().min(1).max(2048),
      rationale: z.string().max(4096).optional(),
    }),
    output: Done,
  },
  'decisions:update': {
    input: z.object({
      sessionId: Id,
      decisionId: Id,
      patch: z.object({
        text: z.string().max(2048).optional(),
        rationale: z.string().max(4096).nullish(),
        reviewed: z.boolean().optional(),
      }),
    }),
    output: Done,
  },
  'decisions:delete': { input: z.object({ sessionId: Id, decisionId: Id }), output: Done },

  'mentions:generate': { input: OfSession, output: Generation.extend(MentionList.shape) },
  'mentions:get': { input: OfSession, output: z.object({ mentions: MentionList.nullable() }) },
  'mentions:seedFromExtracts': {
    input: OfSession,
    output: z.object({
      items: z.array(MentionItemWire.omit({ organisationId: true, projectId: true })),
    }),
  },
  'mentions:create': {
    input: z.object({
      sessionId: Id,
      kind: MentionKind,
      name: z.string().min(1).max(256),
      aliases: MentionAliases.optional(),
      personId: Id.optional(),
      organisationId: Id.optional(),
      projectId: Id.optional(),
    }),
    output: ChangedMention,
  },
  'mentions:update': {
    input: z.object({
      sessionId: Id,
      mentionId: Id,
      // null removes the link to the directory.
      patch: z.object({
        personId: Id.nullish(),
        organisationId: Id.nullish(),
        projectId: Id.nullish(),
        reviewed: z.boolean().optional(),
        dismissed: z.boolean().optional(),
        name: z.string().min(1).max(256).optional(),
        aliases: MentionAliases.optional(),
      }),
    }),
    output: ChangedMention,
  },

  'title:suggest': {
    input: OfSession,
    output: Generation.extend({ title: z.string().min(3).max(120) }),
  },
  'tags:suggest': {
    input: OfSession,
    output: Generation.extend({ suggestions: z.array(z.string().min(1).max(64)) }),
  },

  'notes:get': { input: OfSession, output: z.object({ text: z.string() }) },
  'notes:set': {
    input: z.object({ sessionId: Id, text: z.string().max(262_144) }),
    output: Done,
  },
  'videoNotes:list': {
    input: OfSession,
    output: z.object({ notes: z.array(VideoNoteWire) }),
  },
  'videoNotes:add': {
    input: z.object({
      sessionId: Id,
      seekSec: z.number().nonnegative(),
      text: z.string().max(4096),
    }),
    output: z.object({ note: VideoNoteWire }),
  },
  'videoNotes:update': {
    input: z.object({
      sessionId: Id,
      id: Id,
      text: z.string().max(4096).optional(),
      seekSec: z.number().nonnegative().optional(),
    }),
    output: Done,
  },
  'videoNotes:remove': { input: z.object({ sessionId: Id, id: Id }), output: Done },
};
