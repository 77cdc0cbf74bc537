import { expect, test } from 'vitest';
import type { FolderGraph, GraphNode } from '../../shared/contracts/folders';
import { nodesAround, relatedTo, relationTooltip, visibleGraph } from './graphView';

const session = (id: string): GraphNode => ({
  ...{ id: `session:${id}`, kind: 'session', label: id, sessionIds: [id] },
});
const concept = (label: string, artifactTypeId: string, ...sessionIds: string[]): GraphNode => ({
  ...{ id: label, kind: 'artifact', label, artifactTypeId, sessionIds },
});
const person = (label: string, ...sessionIds: string[]): GraphNode => ({
  ...{ id: label, kind: 'entity', entityKind: 'person', label, sessionIds },
});

const graph: FolderGraph = {
  nodes: [
    session('a'),
    session('b'),
    concept('serial', 'key_concepts', 'a'),
    concept('poles', 'topics', 'b'),
    person('Åse', 'a', 'b'),
    person('Jon', 'a'),
  ],
  links: [
    { source: 'session:a', target: 'serial' },
    { source: 'session:b', target: 'poles' },
    { source: 'serial', target: 'poles', relation: 'part_of' },
    { source: 'Jon', target: 'Åse', relation: '<b>leads</b>' },
  ],
  sessionCount: 2,
};

test.each([
  { what: 'at first', shows: ['poles', 'Åse'] },
  { what: 'with a session unfolded', expanded: ['a'], shows: ['serial', 'poles', 'Åse', 'Jon'] },
  { what: 'without people', expanded: ['a'], hidden: ['kind:person'], shows: ['serial', 'poles'] },
])('$what the graph shows $shows', ({ expanded = [], hidden = [], shows }) => {
  const { nodes, links } = visibleGraph(graph, new Set(hidden), new Set(expanded));
  expect(nodes.map(({ id }) => id)).toEqual(['session:a', 'session:b', ...shows]);
  const ids = nodes.map(({ id }) => id);
  expect(links.every(({ source, target }) => ids.includes(source) && ids.includes(target))).toBe(
    true,
  );
});

test('a node knows what lies around it', () => {
  expect(nodesAround(graph, graph.nodes[0]!)).toEqual(['session:a', 'serial', 'Åse', 'Jon']);
  expect(relatedTo(graph, graph.nodes[3]!)).toEqual([
    { node: graph.nodes[2], relation: 'part of', isOutgoing: false },
  ]);
});

test('a relation is shown as it is written, not as HTML', () => {
  expect(relationTooltip('<b>part_of</b> R&D')).toBe('&lt;b&gt;part of&lt;/b&gt; R&amp;D');
});
