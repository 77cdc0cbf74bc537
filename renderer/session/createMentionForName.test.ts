import { expect, test, vi } from 'vitest';
import { createMentionForName } from './createMentionForName';

test('a name links to the record that has it, also as an alias, and else to a new one', async () => {
  const asked: [string, object][] = [];
  const answers: Record<string, unknown> = {
    'people:list': { people: [{ id: 'p1', name: 'Ingrid Solbakken', aliases: ['Ingrid'] }] },
    'projects:list': { projects: [] },
    'projects:create': { project: { id: 'new' } },
  };
  vi.stubGlobal('orbelo', {
    invoke: async (channel: string, input: object) => {
      if (!channel.endsWith(':list')) asked.push([channel, input]);
      return answers[channel];
    },
  });
  await createMentionForName({ sessionId: 's1', kind: 'person', name: 'ingrid' });
  await createMentionForName({ sessionId: 's1', kind: 'project', name: 'Quay' });
  expect(asked).toEqual([
    ['mentions:create', { sessionId: 's1', kind: 'person', name: 'ingrid', personId: 'p1' }],
    ['projects:create', { name: 'Quay' }],
    ['mentions:create', { sessionId: 's1', kind: 'project', name: 'Quay', projectId: 'new' }],
  ]);
});
