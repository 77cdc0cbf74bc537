import { failure } from '../../shared/failures';
import {
  DEFAULT_RELATION_TYPES,
  type EntityKind,
  RELATION_TYPES_SCHEMA_VERSION,
  RELATIONS_SCHEMA_VERSION,
  type Relation,
  type RelationProperties,
  RelationsFile,
  type RelationType,
  RelationTypesFile,
} from '../../shared/relations';
import { changeJson, cut, isSameList, nextId, now, readJson, userDataFile } from './foundations';

// ---- Relation types

/** Built-in types that the file lacks join it; those present stay as the user left them. */
export async function readRelationTypes(): Promise<RelationTypesFile> {
  const read = await readJson(typesPath(), RelationTypesFile);
  if (read.state === 'invalid') return seed();
  if (read.state === 'ok' && missingTypes(read.value).length === 0) return read.value;
  return changeJson(typesPath(), RelationTypesFile, seed, completed);
}

export type NewRelationType = Omit<RelationType, 'builtin' | 'createdAt'>;
export type RelationTypePatch = Partial<Omit<NewRelationType, 'id' | 'aKind' | 'bKind'>>;

export async function createRelationType(input: NewRelationType): Promise<RelationType> {
  const { relationTypes } = await changeTypes((types) => {
    if (types.some(({ id }) => id === input.id)) {
      throw failure('name-taken', `relation type "${input.id}" already exists`);
    }
    const { id, aKind, bKind, properties, color } = input;
    const created = { id, aKind, bKind, properties, color, createdAt: now(), ...textsOf(input) };
    return [...types, created as RelationType];
  });
  return relationTypes.at(-1)!;
}

export async function updateRelationType(
  id: string,
  patch: RelationTypePatch,
): Promise<RelationType> {
  const { relationTypes } = await changeTypes((types) => {
    if (!types.some((type) => type.id === id)) throw new Error(`relation type ${id} not found`);
    const { properties, color } = patch;
    const changes = {
      ...(properties && { properties }),
      ...(color && { color }),
      ...textsOf(patch),
    };
    return types.map((type) => (type.id === id ? { ...type, ...changes } : type));
  });
  return relationTypes.find((type) => type.id === id)!;
}

/** Relations of the type stay. */
export async function deleteRelationType(id: string): Promise<void> {
  await changeTypes((types) => {
    const deleted = types.find((type) => type.id === id);
    if (deleted?.builtin) throw new Error('cannot delete a built-in relation type');
    return deleted ? types.filter((type) => type !== deleted) : types;
  });
}

/** The given texts within their limits. An empty description and a false `symmetric` are removed. */
function textsOf(input: RelationTypePatch): Partial<RelationType> {
  const texts: Partial<RelationType> = {};
  for (const key of ['name', 'forwardVerb', 'inverseVerb'] as const) {
    const text = input[key];
    if (text !== undefined) texts[key] = cut(text.trim(), 64);
  }
  if (input.description !== undefined) {
    texts.description = cut(input.description.trim(), 280) || undefined;
  }
  if (input.symmetric !== undefined) texts.symmetric = input.symmetric || undefined;
  return texts;
}

function changeTypes(
  change: (types: RelationType[]) => RelationType[],
): Promise<RelationTypesFile> {
  return changeJson(typesPath(), RelationTypesFile, seed, (file) => {
    const { relationTypes } = completed(file);
    return { ...file, relationTypes: change(relationTypes) };
  });
}

function completed(file: RelationTypesFile): RelationTypesFile {
  return { ...file, relationTypes: [...file.relationTypes, ...missingTypes(file)] };
}

function missingTypes({ relationTypes }: RelationTypesFile): RelationType[] {
  const present = new Set(relationTypes.map(({ id }) => id));
  return DEFAULT_RELATION_TYPES.filter(({ id }) => !present.has(id)).map((type) => ({
    ...type,
    createdAt: now(),
  }));
}

function seed(): RelationTypesFile {
  return completed({ schemaVersion: RELATION_TYPES_SCHEMA_VERSION, relationTypes: [] });
}

function typesPath(): string {
  return userDataFile('relationTypes.json');
}

// ---- Relations

export async function readRelations(): Promise<RelationsFile> {
  const read = await readJson(relationsPath(), RelationsFile);
  return read.state === 'ok' ? read.value : noRelations();
}

export type NewRelation = Omit<Relation, 'id' | 'createdAt'>;

/** A link that exists already is returned, with the given properties merged over its own. */
export async function createRelation(input: NewRelation): Promise<Relation> {
  const { relationTypes } = await readRelationTypes();
  const type = relationTypes.find(({ id }) => id === input.type);
  if (!type) throw new Error(`unknown relation type "${input.type}"`);
  const ends = canonicalise(type, input);
  const properties = cleanProperties(input.properties);
  const sameLink = (relation: Relation) =>
    relation.type === type.id &&
    (['aKind', 'aId', 'bKind', 'bId'] as const).every((key) => relation[key] === ends[key]);

  const { relations } = await changeRelations((relations) => {
    const existing = relations.find(sameLink);
    if (!existing) {
      const id = nextId(
        'r',
        relations.map((relation) => relation.id),
      );
      return [...relations, { id, type: type.id, ...ends, properties, createdAt: now() }];
    }
    if (!properties) return relations;
    const merged = { ...existing, properties: { ...existing.properties, ...properties } };
    return relations.map((relation) => (relation === existing ? merged : relation));
  });
  return relations.find(sameLink)!;
}

/** Replaces all properties; without any the relation has none left. */
export async function updateRelation(input: {
  id: string;
  properties?: RelationProperties;
}): Promise<Relation> {
  const { relations } = await changeRelations((relations) => {
    if (!relations.some(({ id }) => id === input.id)) {
      throw new Error(`relation ${input.id} not found`);
    }
    const properties = cleanProperties(input.properties);
    return relations.map((relation) =>
      relation.id === input.id ? { ...relation, properties } : relation,
    );
  });
  return relations.find(({ id }) => id === input.id)!;
}

export async function deleteRelation(id: string): Promise<void> {
  await changeRelations((relations) => relations.filter((relation) => relation.id !== id));
}

export async function deleteRelationsOf(kind: EntityKind, id: string): Promise<void> {
  await changeRelations((relations) =>
    relations.filter((relation) => !touches(relation, kind, id)),
  );
}

export function touches(relation: Relation, kind: EntityKind, id: string): boolean {
  const { aKind, aId, bKind, bId } = relation;
  return (aKind === kind && aId === id) || (bKind === kind && bId === id);
}

type Ends = Pick<Relation, 'aKind' | 'aId' | 'bKind' | 'bId'>;

/** The one order in which the ends of a link are stored, so that it is found again from either side. */
export function canonicalise(type: RelationType, { aKind, aId, bKind, bId }: Ends): Ends {
  if (aKind === bKind && aId === bId) throw new Error('cannot relate an entity to itself');
  const asGiven = { aKind, aId, bKind, bId };
  const swapped = { aKind: bKind, aId: bId, bKind: aKind, bId: aId };
  const fits = (ends: Ends) => ends.aKind === type.aKind && ends.bKind === type.bKind;
  if (!fits(asGiven) && !fits(swapped)) {
    throw new Error(
      `relation type "${type.id}" expects ${type.aKind} ↔ ${type.bKind}, got ${aKind} / ${bKind}`,
    );
  }
  if (type.aKind === type.bKind) return type.symmetric && bId < aId ? swapped : asGiven;
  return fits(asGiven) ? asGiven : swapped;
}

export function cleanProperties(
  properties: Record<string, unknown> | undefined,
): RelationProperties | undefined {
  const cleaned = Object.entries(properties ?? {})
    .map(([key, value]) => [key, typeof value === 'string' ? cut(value.trim(), 4096) : ''] as const)
    .filter(([, text]) => text !== '');
  return cleaned.length > 0 ? Object.fromEntries(cleaned) : undefined;
}

/** Writes nothing when the change leaves every relation as it was. */
function changeRelations(change: (relations: Relation[]) => Relation[]): Promise<RelationsFile> {
  return changeJson(relationsPath(), RelationsFile, noRelations, (file) => {
    const relations = change(file.relations);
    return isSameList(file.relations, relations) ? undefined : { ...file, relations };
  });
}

function noRelations(): RelationsFile {
  return { schemaVersion: RELATIONS_SCHEMA_VERSION, relations: [] };
}

function relationsPath(): string {
  return userDataFile('relations.json');
}
