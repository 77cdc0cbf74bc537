import { expect, test, vi } from 'vitest';
import { createPeer, type Peer, type PeerOptions } from './wire';

/** Two ends that hear each other at once. */
function connect(answer: PeerOptions['answer'], hear: PeerOptions['hear'] = () => {}) {
  const pieces: string[] = [];
  const options = {
    answer,
    hear,
    toBase64: (bytes: Uint8Array) => Buffer.from(bytes).toString('base64'),
    writeBase64: (text: string, into: Uint8Array) => into.set(Buffer.from(text, 'base64')),
  };
  const there: Peer = createPeer({ ...options, post: (piece) => here.receive(piece) });
  const here: Peer = createPeer({
    ...options,
    post(piece) {
      // what a pipe in UTF-8 makes of half a character
      pieces.push(piece);
      there.receive(Buffer.from(piece).toString());
    },
  });
  return { here, pieces };
}

test('values arrive as they were sent, long ones too, with their byte buffers', async () => {
  const bytes = Uint8Array.from({ length: 200_000 }, (_, i) => i % 251);
  const value = {
    text: 'é😀'.repeat(60_000),
    list: [{ wav: bytes.buffer }, null, 1.5],
    part: Buffer.from(bytes.buffer, 10, 3),
    absent: undefined,
  };
  const { here, pieces } = connect((_, received) => received);
  const answer = (await here.ask('echo', value)) as typeof value;
  expect(answer).toStrictEqual({
    text: value.text,
    list: [{ wav: bytes.buffer }, null, 1.5],
    part: new Uint8Array([10, 11, 12]).buffer,
  });
  expect(pieces.length).toBeGreaterThan(5);
  expect(value.list[0]).toEqual({ wav: bytes.buffer }); // the sender keeps its own
});

test('a value that cannot be sent leaves nothing behind for the next one', async () => {
  const { here } = connect((_, received) => received);
  const bytes = (value: number) => new Uint8Array([value]).buffer;
  await expect(here.ask('echo', { bytes: bytes(1), count: 1n })).rejects.toThrow('BigInt');
  expect(await here.ask('echo', bytes(2))).toStrictEqual(bytes(2));
});

test('only the message of an error crosses', async () => {
  const { here } = connect(() => {
    throw Object.assign(new Error('invalid sessionId'), { path: '/home/me' });
  });
  const refused = here.ask('x', undefined);
  await expect(refused).rejects.toThrow(/^invalid sessionId$/);
  await expect(refused).rejects.not.toHaveProperty('path');
});

test('what is told arrives in order, and an end refuses what still waits', async () => {
  const hear = vi.fn();
  const { here } = connect(() => new Promise(() => {}), hear);
  const unanswered = here.ask('x', 1);
  for (const value of [1, 'x'.repeat(100_000), 3]) here.tell('event', value);
  expect(hear.mock.calls.map(([, value]) => String(value).length)).toEqual([1, 100_000, 1]);
  here.end('the window has left its page');
  await expect(unanswered).rejects.toThrow('the window has left its page');
});
