import type { FolderGraph, GraphLink, GraphNode } from '../../shared/contracts/folders';
import { EntityKind } from '../../shared/relations';
import type { MentionItem } from '../../shared/sessionFiles';
import { normaliseLabel } from '../../shared/words';
import { listArtifactTypes } from '../store/artifactTypes';
import { readOrganisations, readPeople, readProjects } from '../store/directory';
import { type FolderMember, resolveFolderMembers } from '../store/folderMembers';
import { readFolders } from '../store/folders';
import { sessionDir } from '../store/foundations';
import { mentionsIn } from '../store/mentions';
import { readRelations, readRelationTypes } from '../store/relations';
import { type Concept, conceptTypes, findConcepts } from './concepts';
import { type FolderItem, readFolderItems, withTimes } from './folderItems';
import type { FolderView } from './folderViewCache';

const LINKS_TYPE = 'concept_relations';
/** A case has far more items than names that matter. */
const LEGAL_TYPES = ['case_actors', 'case_documents', 'case_timeline'];

export const graphView: FolderView<FolderGraph> = {
  key: 'graph',
  event: 'graph',
  sessionFiles: ['extractions.json', 'transcript.json', 'mentions.json'],
  workspaceFiles: [
    'people.json',
    'organisations.json',
    'projects.json',
    'relations.json',
    'relationTypes.json',
  ],
  compute: aggregateFolderGraph,
};

/** A folder's sessions, who and what they speak of, and how all that belongs together. */
export async function aggregateFolderGraph(folderId: string): Promise<FolderGraph> {
  const { folders } = await readFolders();
  const space = folders.find(({ id }) => id === folderId)?.space;
  const members = await resolveFolderMembers(folderId);
  const types = conceptTypes(await listArtifactTypes()).filter(
    ({ id }) => space !== 'legal' || LEGAL_TYPES.includes(id),
  );
  const items = await readFolderItems(members, [...types, { id: LINKS_TYPE }]);
  const sessions = members.map(sessionNode);
  // Who is named in a lecture says little about its subject.
  const entities = await entityNodes(members, space !== 'study');
  const concepts = findConcepts(await withTimes(items), types).map(conceptNode);
  const links = [
    ...memberLinks(concepts),
    ...memberLinks(entities),
    ...(await directoryLinks(entities)),
    ...conceptLinks(items, concepts),
  ];
  return {
    nodes: [...sessions, ...entities, ...concepts],
    links: [...new Map(links.map((link) => [JSON.stringify(link), link])).values()],
    sessionCount: members.length,
  };
}

// ---- Nodes

function sessionNode({ sessionId, title }: FolderMember): GraphNode {
  return { id: sessionNodeId(sessionId), kind: 'session', label: title, sessionIds: [sessionId] };
}

function sessionNodeId(sessionId: string): string {
  return `session:${sessionId}`;
}

function conceptNode({ id, artifactTypeId, names, detail, items }: Concept): GraphNode {
  const timed = items.find(({ atSec }) => atSec !== undefined);
  return {
    id,
    kind: 'artifact',
    label: names[0]!,
    sessionIds: [...new Set(items.map(({ sessionId }) => sessionId))],
    artifactTypeId,
    ...(detail && { detail }),
    ...(timed && { atSec: timed.atSec, seekSessionId: timed.sessionId }),
  };
}

async function entityNodes(members: FolderMember[], withPeople: boolean): Promise<GraphNode[]> {
  const names = await directoryNames();
  const nodes = new Map<string, GraphNode>();
  for (const { sessionId } of members) {
    for (const mention of (await mentionsIn(sessionDir(sessionId))) ?? []) {
      const { kind, link } = entityOf(mention);
      if (mention.dismissed || (kind === 'person' && !withPeople)) continue;
      const label = normaliseLabel(mention.name);
      if (!link && !label) continue;
      const id = link ? entityNodeId(kind, link) : `entity:${kind}~${label}`;
      const node = nodes.get(id);
      if (!node) {
        const name = names.get(id) ?? mention.name;
        nodes.set(id, {
          id,
          kind: 'entity',
          label: name,
          sessionIds: [sessionId],
          entityKind: kind,
        });
      } else if (!node.sessionIds.includes(sessionId)) node.sessionIds.push(sessionId);
    }
  }
  return [...nodes.values()];
}

/** The kind of record that a mention stands for, and the one that it is linked to. */
function entityOf(mention: MentionItem): { kind: EntityKind; link?: string } {
  const { personId, organisationId, projectId } = mention;
  if (mention.kind === 'organization') return { kind: 'organisation', link: organisationId };
  return { kind: mention.kind, link: mention.kind === 'person' ? personId : projectId };
}

function entityNodeId(kind: EntityKind, id: string): string {
  return `entity:${kind}:${id}`;
}

/** What the directory's records are called now, by their nodes. */
async function directoryNames(): Promise<Map<string, string>> {
  const [{ people }, { organisations }, { projects }] = await Promise.all([
    readPeople(),
    readOrganisations(),
    readProjects(),
  ]);
  const records = { person: people, organisation: organisations, project: projects };
  return new Map(
    EntityKind.options.flatMap((kind) =>
      records[kind].map(({ id, name }) => [entityNodeId(kind, id), name] as const),
    ),
  );
}

// ---- Links

function memberLinks(nodes: GraphNode[]): GraphLink[] {
  return nodes.flatMap(({ id, sessionIds }) =>
    sessionIds.map((sessionId) => ({ source: sessionNodeId(sessionId), target: id })),
  );
}

async function directoryLinks(entities: GraphNode[]): Promise<GraphLink[]> {
  const [{ relations }, { relationTypes }] = await Promise.all([
    readRelations(),
    readRelationTypes(),
  ]);
  const shown = new Set(entities.map(({ id }) => id));
  const verbs = new Map(
    relationTypes.map(({ id, forwardVerb, name }) => [id, forwardVerb || name]),
  );
  return relations
    .map(({ type, aKind, aId, bKind, bId }) => ({
      source: entityNodeId(aKind, aId),
      target: entityNodeId(bKind, bId),
      relation: verbs.get(type) ?? type,
    }))
    .filter(({ source, target }) => shown.has(source) && shown.has(target));
}

/** The links that the language model found between concepts, by their names. */
function conceptLinks(items: FolderItem[], concepts: GraphNode[]): GraphLink[] {
  // Two types can have a concept of one name: the first is meant.
  const nodeOf = new Map(
    concepts.toReversed().map(({ id, label }) => [normaliseLabel(label), id] as const),
  );
  return items
    .filter(({ artifactTypeId }) => artifactTypeId === LINKS_TYPE)
    .flatMap(({ item: { fields } }) => {
      const source = nodeOf.get(normaliseLabel(fields.from ?? ''));
      const target = nodeOf.get(normaliseLabel(fields.to ?? ''));
      const relation = fields.relation?.trim();
      return source && target && relation && source !== target
        ? [{ source, target, relation }]
        : [];
    });
}
