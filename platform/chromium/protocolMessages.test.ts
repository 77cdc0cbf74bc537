import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { decodeMessage, encodeMessage, readMessages } from './protocolMessages';

const MESSAGE = {
  id: 70_000,
  method: 'Page.navigate',
  params: { numbers: [0, -1, 23, 24, -300, 1.5, 2 ** 40], text: 'é😀'.repeat(20_000), none: null },
  flags: [true, false, [], {}],
};

test('a message reads as it was written; bytes read as base64, absent keys are absent', () => {
  const bytes = Buffer.from('sound'.repeat(20_000));
  const encoded = encodeMessage({ ...MESSAGE, body: bytes, absent: undefined });
  expect(decodeMessage(encoded)).toStrictEqual({ ...MESSAGE, body: bytes.toString('base64') });
});

test('messages are found however the pipe cuts them', () => {
  const stream = new PassThrough();
  const read: unknown[] = [];
  readMessages(stream, (message) => read.push(message));
  const all = Buffer.concat([MESSAGE, { id: 2 }, { id: 3 }].map(encodeMessage));
  for (const [start, end] of [[0, 3], [3, 90_000], [90_000, all.length - 2], [all.length - 2]])
    stream.emit('data', all.subarray(start, end));
  expect(read).toEqual([MESSAGE, { id: 2 }, { id: 3 }]);
});
