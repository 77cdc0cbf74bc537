import { z } from 'zod';
import {
  PropertyField,
  type PropertyFieldType,
  RelationTypeColor,
  RelationTypeId,
} from './relations';

export const ARTIFACT_TYPES_SCHEMA_VERSION = 1;

/** Also the name of the artifact's file in a reading's folder. */
export const ArtifactTypeId = RelationTypeId;
export type ArtifactTypeId = z.infer<typeof ArtifactTypeId>;

/** Cards to review are made of the "front" and "back" fields of every "flashcards" type. */
export const ArtifactRender = z.enum(['markdown', 'list', 'flashcards']);
export type ArtifactRender = z.infer<typeof ArtifactRender>;

export const ArtifactTypeColor = RelationTypeColor;
export type ArtifactTypeColor = z.infer<typeof ArtifactTypeColor>;

/** One kind of result that the language model draws from a session. What it is asked stands in the lenses. */
export const ArtifactType = z.object({
  id: ArtifactTypeId,
  name: z.string().min(1).max(64),
  render: ArtifactRender,
  // The columns of an item, in the order shown; none for "markdown".
  fields: z.array(PropertyField).max(16),
  description: z.string().max(280).optional(),
  color: ArtifactTypeColor,
  builtin: z.boolean().optional(),
  createdAt: z.string(),
});
export type ArtifactType = z.infer<typeof ArtifactType>;

/** `artifactTypes.json` */
export const ArtifactTypesFile = z.object({
  schemaVersion: z.literal(ARTIFACT_TYPES_SCHEMA_VERSION),
  artifactTypes: z.array(ArtifactType),
});
export type ArtifactTypesFile = z.infer<typeof ArtifactTypesFile>;

// ---- Who may see an artifact in a document

/** "internal" never leaves the firm, "client" is included, "optional" is offered as a tick box. */
export const ArtifactAudience = z.enum(['internal', 'client', 'optional']);
export type ArtifactAudience = z.infer<typeof ArtifactAudience>;

// ---- The artifact types that ship with Orbelo

export const SEED_EPOCH = '1970-01-01T00:00:00.000Z';

const field =
  (type: PropertyFieldType) =>
  (key: string, label: string, placeholder?: string): PropertyField => ({
    key,
    label,
    type,
    ...(placeholder && { placeholder }),
  });
const text = field('text');
const longtext = field('longtext');
const date = field('date');

export const DEFAULT_ARTIFACT_TYPES: readonly ArtifactType[] = (
  [
    // Meetings
    {
      id: 'summary',
      name: 'Summary',
      render: 'markdown',
      fields: [],
      description: 'Human-readable meeting notes in Markdown.',
      color: 'sky',
    },
    {
      id: 'tasks',
      name: 'Action items',
      render: 'list',
      fields: [
        text('title', 'Title'),
        text('assignee', 'Assignee', 'name or role'),
        date('deadline', 'Deadline'),
        longtext('notes', 'Notes'),
      ],
      description: 'Concrete things someone agreed to do.',
      color: 'amber',
    },
    {
      id: 'decisions',
      name: 'Decisions',
      render: 'list',
      fields: [longtext('text', 'Decision'), longtext('rationale', 'Rationale')],
      description: 'Concrete choices the group agreed on.',
      color: 'emerald',
    },
    {
      id: 'mentions',
      name: 'Mentions',
      render: 'list',
      fields: [text('name', 'Name'), text('kind', 'Kind')],
      description: 'People, projects, and organizations the meeting referenced.',
      color: 'violet',
    },
    // Lectures
    {
      id: 'topics',
      name: 'Topics',
      render: 'list',
      fields: [text('name', 'Topic'), longtext('summary', 'What was covered')],
      description: 'Distinct themes covered in the session.',
      color: 'cyan',
    },
    {
      id: 'key_concepts',
      name: 'Key concepts',
      render: 'list',
      fields: [text('term', 'Term'), longtext('definition', 'Definition')],
      description: 'Important terms and their definitions.',
      color: 'indigo',
    },
    {
      id: 'flashcards',
      name: 'Flashcards',
      render: 'flashcards',
      fields: [longtext('front', 'Front'), longtext('back', 'Back')],
      description: 'Question/answer study cards.',
      color: 'rose',
    },
    {
      id: 'open_questions',
      name: 'Open questions',
      render: 'list',
      fields: [longtext('question', 'Question')],
      description: 'Unresolved questions worth following up.',
      color: 'amber',
    },
    {
      id: 'concept_relations',
      name: 'Concept links',
      render: 'list',
      fields: [text('from', 'From'), text('relation', 'Relation'), text('to', 'To')],
      description: 'How the session’s concepts relate — edges for the knowledge graph.',
      color: 'emerald',
    },
    // Legal cases
    {
      id: 'case_facts',
      name: 'Facts and claims',
      render: 'list',
      fields: [longtext('statement', 'Statement'), text('kind', 'Kind'), text('basis', 'Basis')],
      description:
        'Case statements kept strictly apart: established facts, claims, and open points.',
      color: 'sky',
    },
    {
      id: 'case_timeline',
      name: 'Chronology',
      render: 'list',
      fields: [
        text('event', 'Event'),
        text('date', 'Date'),
        text('source', 'Source'),
        text('status', 'Status'),
      ],
      description: 'The case’s events in order, each marked documented or to be verified.',
      color: 'amber',
    },
    {
      id: 'case_actors',
      name: 'People and organisations',
      render: 'list',
      fields: [text('name', 'Name'), text('role', 'Role'), longtext('notes', 'Notes')],
      description: 'Who is involved in the case and what they are said to know.',
      color: 'violet',
    },
    {
      id: 'case_documents',
      name: 'Documents and evidence',
      render: 'list',
      fields: [text('item', 'Item'), text('status', 'Status'), longtext('notes', 'Notes')],
      description: 'Documents and evidence the meeting referenced, grouped by what to do next.',
      color: 'emerald',
    },
    {
      id: 'case_deadlines',
      name: 'Deadlines to review',
      render: 'list',
      fields: [
        text('description', 'Description'),
        text('date', 'Date'),
        text('kind', 'Kind'),
        text('basis', 'Basis'),
      ],
      description:
        'Possible deadlines and critical dates — every one must be confirmed by the responsible lawyer.',
      color: 'rose',
    },
    {
      id: 'case_developments',
      name: 'Since last meeting',
      render: 'list',
      fields: [
        longtext('statement', 'Point'),
        text('kind', 'Kind'),
        longtext('earlier', 'Earlier'),
      ],
      description:
        'What changed since earlier meetings: new information, clarified points, possible discrepancies to clarify, and still-open questions.',
      color: 'indigo',
    },
  ] satisfies Omit<ArtifactType, 'createdAt'>[]
).map((type) => ({ ...type, builtin: true, createdAt: SEED_EPOCH }));
