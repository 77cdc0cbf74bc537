import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { type AddressRequest, type AddressResponse, platform } from '../../platform';
import { sessionsRoot } from '../store/foundations';
import { contentTypeFor, serveMediaAddresses } from './mediaAddresses';

const SESSION = '20260301T093000-a1b2c3';
const responders = new Map<string, (request: AddressRequest) => Promise<AddressResponse>>();

beforeAll(async () => {
  vi.spyOn(platform.addresses, 'serve').mockImplementation((name, respond) => {
    responders.set(name, respond);
  });
  serveMediaAddresses();
  for (const session of [SESSION, 'other']) {
    await mkdir(join(sessionsRoot(), session, 'mic'), { recursive: true });
    await writeFile(join(sessionsRoot(), session, 'session.json'), '{}');
  }
  await writeFile(join(sessionsRoot(), SESSION, 'mic/a b.wav'), 'x'.repeat(1000));
  await writeFile(join(sessionsRoot(), SESSION, 'empty.wav'), '');
});

async function read(host: string, path: string, range?: string) {
  const headers: Record<string, string> = range === undefined ? {} : { range };
  const response = await responders.get(host)!({ path, query: '', method: 'GET', headers });
  const { body } = response;
  return {
    status: response.status,
    range: response.headers['Content-Range'],
    body: typeof body === 'string' || Buffer.isBuffer(body) ? String(body) : await text(body),
  };
}

test.each([
  ['a file of the session', `${SESSION}/mic/a%20b.wav`, 200, 'x'.repeat(1000)],
  ['the session folder itself', `${SESSION}/`, 404, 'not found'],
  [
    'another session, by dots',
    `${SESSION}/%2e%2e%2fother/session.json`,
    403,
    'refused: path escape',
  ],
  [
    'a neighbour whose name begins alike',
    `${SESSION}/..%2f${SESSION}x`,
    403,
    'refused: path escape',
  ],
  ['an id with a dot', '../session.json', 400, 'invalid session id'],
  ['an id of 65 letters', `${'a'.repeat(65)}/session.json`, 400, 'invalid session id'],
])('%s', async (_, path, status, body) => {
  expect(await read('orbelo-session', path)).toMatchObject({ status, body });
});

describe('a stretch of a file of 1000 bytes', () => {
  test.each([
    ['bytes=0-', 206, 'bytes 0-999/1000', 1000],
    [' bytes=500-2000 ', 206, 'bytes 500-999/1000', 500],
    ['bytes=10-19', 206, 'bytes 10-19/1000', 10],
    ['bytes=1000-', 416, 'bytes */1000', 'range not satisfiable'],
    ['bytes=5-3', 416, 'bytes */1000', 'range not satisfiable'],
    ['bytes=-500', 416, 'bytes */1000', 'invalid range'],
    ['bytes=0-10,20-30', 416, 'bytes */1000', 'invalid range'],
    ['Bytes=0-', 416, 'bytes */1000', 'invalid range'],
  ])('"%s"', async (asked, status, range, expected) => {
    const answer = await read('orbelo-session', `${SESSION}/mic/a%20b.wav`, asked);
    expect(answer).toMatchObject({ status, range });
    expect(status === 206 ? answer.body.length : answer.body).toBe(expected);
  });

  test('an empty file has no first byte', async () => {
    const path = `${SESSION}/empty.wav`;
    expect(await read('orbelo-session', path)).toMatchObject({ status: 200, body: '' });
    expect(await read('orbelo-session', path, 'bytes=0-')).toMatchObject({ status: 416 });
  });
});

test.each([
  ['orbelo-people', 'a%20b.jpg', 400, 'invalid photo filename'],
  ['orbelo-orgs', 'a%2fb.jpg', 400, 'invalid logo filename'],
  ['orbelo-people', 'nobody.jpg', 404, 'not found'],
])('%s refuses %s', async (host, path, status, body) => {
  expect(await read(host, path)).toMatchObject({ status, body });
});

test('the content type goes by the last extension, in any letter case', () => {
  expect(contentTypeFor('/a/SHOT.JPG')).toBe('image/jpeg');
  expect(contentTypeFor('/a/notes.md')).toBe('application/octet-stream');
});
