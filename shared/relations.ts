import { z } from 'zod';
import { ENTITY_KINDS, HUES, PROPERTY_FIELD_TYPES } from './choices';

/** The kinds of directory record. A mention's kind is spelled "organization" instead. */
export const EntityKind = z.enum(ENTITY_KINDS);
export type EntityKind = z.infer<typeof EntityKind>;

// ---- Relations (`relations.json`)

export const RELATIONS_SCHEMA_VERSION = 1;

/** Keyed by the property fields of the relation's type. */
export const RelationProperties = z.record(z.string(), z.string().max(4096));
export type RelationProperties = z.infer<typeof RelationProperties>;

/** A link between two directory records. The A side has its type's `aKind`, the B side its `bKind`. */
export const Relation = z.object({
  id: z.string().min(1).max(64),
  type: z.string().min(1).max(64),
  aKind: EntityKind,
  aId: z.string().min(1).max(64),
  bKind: EntityKind,
  bId: z.string().min(1).max(64),
  properties: RelationProperties.optional(),
  createdAt: z.string(),
});
export type Relation = z.infer<typeof Relation>;

export const RelationsFile = z.object({
  schemaVersion: z.literal(RELATIONS_SCHEMA_VERSION),
  relations: z.array(Relation),
});
export type RelationsFile = z.infer<typeof RelationsFile>;

// ---- Relation types (`relationTypes.json`)

export const RELATION_TYPES_SCHEMA_VERSION = 1;

/** How relation types, artifact types and their fields are named in files. */
const Key = z
  .string()
  .regex(/^[a-z][a-z0-9_]*$/, 'lowercase letters, digits, and underscores only');

export const RelationTypeId = Key.min(1).max(64);
export type RelationTypeId = z.infer<typeof RelationTypeId>;

export const PropertyFieldType = z.enum(PROPERTY_FIELD_TYPES);
export type PropertyFieldType = z.infer<typeof PropertyFieldType>;

/** One input of a form that is built from data; artifact types use it too. */
export const PropertyField = z.object({
  key: Key.min(1).max(32),
  label: z.string().min(1).max(64),
  type: PropertyFieldType,
  placeholder: z.string().max(128).optional(),
});
export type PropertyField = z.infer<typeof PropertyField>;

export const RelationTypeColor = z.enum(HUES);
export type RelationTypeColor = z.infer<typeof RelationTypeColor>;

export const RelationType = z.object({
  id: RelationTypeId,
  name: z.string().min(1).max(64),
  // Read from the A side ("works at") and from the B side ("employs").
  forwardVerb: z.string().min(1).max(64),
  inverseVerb: z.string().min(1).max(64),
  aKind: EntityKind,
  bKind: EntityKind,
  properties: z.array(PropertyField).max(16),
  description: z.string().max(280).optional(),
  color: RelationTypeColor,
  // Only between two records of the same kind: (A, B) and (B, A) are one link.
  symmetric: z.boolean().optional(),
  builtin: z.boolean().optional(),
  createdAt: z.string(),
});
export type RelationType = z.infer<typeof RelationType>;

export const RelationTypesFile = z.object({
  schemaVersion: z.literal(RELATION_TYPES_SCHEMA_VERSION),
  relationTypes: z.array(RelationType),
});
export type RelationTypesFile = z.infer<typeof RelationTypesFile>;

// ---- The relation types that everyone starts with

const role = (label: string, placeholder?: string): PropertyField => ({
  key: 'role',
  label,
  type: 'text',
  ...(placeholder && { placeholder }),
});
const since = (label = 'Since'): PropertyField => ({ key: 'since', label, type: 'date' });
const until: PropertyField = { key: 'until', label: 'Until', type: 'date' };
const notes: PropertyField = { key: 'notes', label: 'Notes', type: 'longtext' };

/** Stored in English. Windows show the words of `relations.builtin` in their own language. */
export const DEFAULT_RELATION_TYPES: readonly RelationType[] = (
  [
    {
      id: 'works_at',
      name: 'Works at',
      forwardVerb: 'works at',
      inverseVerb: 'employs',
      aKind: 'person',
      bKind: 'organisation',
      properties: [role('Role', 'CTO, PM, …'), since(), until, notes],
      description: 'Current employment, partnership, or affiliation.',
      color: 'sky',
    },
    {
      id: 'former_at',
      name: 'Former',
      forwardVerb: 'was at',
      inverseVerb: 'former employee',
      aKind: 'person',
      bKind: 'organisation',
      properties: [role('Role'), since('From'), until, notes],
      description: 'Past employment or affiliation.',
      color: 'indigo',
    },
    {
      id: 'founded',
      name: 'Founded',
      forwardVerb: 'founded',
      inverseVerb: 'founded by',
      aKind: 'person',
      bKind: 'organisation',
      properties: [since('Year'), notes],
      description: 'Founder relationship.',
      color: 'rose',
    },
    {
      id: 'advises',
      name: 'Advises',
      forwardVerb: 'advises',
      inverseVerb: 'advised by',
      aKind: 'person',
      bKind: 'organisation',
      properties: [role('Topic', 'board, technical, …'), since(), until, notes],
      description: 'Advisor / board member / informal adviser.',
      color: 'violet',
    },
    {
      id: 'works_on',
      name: 'Works on',
      forwardVerb: 'works on',
      inverseVerb: 'has contributor',
      aKind: 'person',
      bKind: 'project',
      properties: [role('Role', 'engineer, designer, …'), since(), until, notes],
      description: 'Active contributor to a project.',
      color: 'emerald',
    },
    {
      id: 'leads',
      name: 'Leads',
      forwardVerb: 'leads',
      inverseVerb: 'led by',
      aKind: 'person',
      bKind: 'project',
      properties: [role('Role', 'PM, tech lead, …'), since(), until, notes],
      description: 'Lead or owner of a project.',
      color: 'amber',
    },
    {
      id: 'sponsors_project',
      name: 'Sponsors',
      forwardVerb: 'sponsors',
      inverseVerb: 'sponsored by',
      aKind: 'person',
      bKind: 'project',
      properties: [since(), notes],
      description: 'Executive sponsor or champion of a project.',
      color: 'cyan',
    },
    {
      id: 'runs',
      name: 'Runs',
      forwardVerb: 'runs',
      inverseVerb: 'is run by',
      aKind: 'organisation',
      bKind: 'project',
      properties: [role('Capacity', 'owner, vendor, …'), since(), notes],
      description: 'Organisation owning or executing a project.',
      color: 'amber',
    },
    {
      id: 'funds',
      name: 'Funds',
      forwardVerb: 'funds',
      inverseVerb: 'funded by',
      aKind: 'organisation',
      bKind: 'project',
      properties: [since(), notes],
      description: 'Organisation funding or sponsoring a project.',
      color: 'emerald',
    },
    {
      id: 'customer_of',
      name: 'Customer of',
      forwardVerb: 'is a customer of',
      inverseVerb: 'has customer',
      aKind: 'organisation',
      bKind: 'organisation',
      properties: [since(), notes],
      description: 'Commercial relationship between two organisations.',
      color: 'rose',
    },
    {
      id: 'partner_of',
      name: 'Partner of',
      forwardVerb: 'partners with',
      inverseVerb: 'partners with',
      aKind: 'organisation',
      bKind: 'organisation',
      properties: [since(), notes],
      description: 'Symmetric partnership.',
      color: 'cyan',
      symmetric: true,
    },
    {
      id: 'subsidiary_of',
      name: 'Subsidiary of',
      forwardVerb: 'is a subsidiary of',
      inverseVerb: 'parent of',
      aKind: 'organisation',
      bKind: 'organisation',
      properties: [since(), notes],
      description: 'Corporate parent ↔ subsidiary.',
      color: 'indigo',
    },
    {
      id: 'competes_with',
      name: 'Competes with',
      forwardVerb: 'competes with',
      inverseVerb: 'competes with',
      aKind: 'organisation',
      bKind: 'organisation',
      properties: [notes],
      description: 'Direct or category competitor.',
      color: 'rose',
      symmetric: true,
    },
    {
      id: 'reports_to',
      name: 'Reports to',
      forwardVerb: 'reports to',
      inverseVerb: 'manages',
      aKind: 'person',
      bKind: 'person',
      properties: [since(), until, notes],
      description: 'Direct reporting line.',
      color: 'sky',
    },
    {
      id: 'mentors',
      name: 'Mentors',
      forwardVerb: 'mentors',
      inverseVerb: 'mentored by',
      aKind: 'person',
      bKind: 'person',
      properties: [since(), until, notes],
      description: 'Mentoring relationship.',
      color: 'violet',
    },
    {
      id: 'depends_on',
      name: 'Depends on',
      forwardVerb: 'depends on',
      inverseVerb: 'required by',
      aKind: 'project',
      bKind: 'project',
      properties: [notes],
      description: 'Project dependency.',
      color: 'emerald',
    },
  ] satisfies Omit<RelationType, 'createdAt'>[]
).map((type) => ({ ...type, builtin: true, createdAt: '1970-01-01T00:00:00.000Z' }));
