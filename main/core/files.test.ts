import { mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  allWritten,
  atomicWriteFile,
  coalescedAtomicWrite,
  copyAside,
  flushCoalescedWrites,
  inTurn,
} from './files';

let folder: string;
let path: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'files-'));
  path = join(folder, 'a.json');
});
afterEach(() => rm(folder, { recursive: true, force: true }));

const content = () => readFile(path, 'utf8');

test('a write replaces the file whole and leaves nothing else behind', async () => {
  await atomicWriteFile(path, 'a long first version');
  await atomicWriteFile(path, new Uint8Array([0xc3, 0xa6]));
  expect(await content()).toBe('æ');
  expect(await readdir(folder)).toEqual(['a.json']);
});

test('a failed write leaves no temporary file', async () => {
  await mkdir(join(path, 'in-the-way'), { recursive: true });
  await expect(atomicWriteFile(path, 'x')).rejects.toThrow();
  expect(await readdir(folder)).toEqual(['a.json']);
});

test('paths do not wait for each other', async () => {
  let release = () => {};
  const first = inTurn('/a', () => new Promise<void>((resolve) => (release = resolve)));
  await inTurn('/b', () => 'done');
  release();
  await first;
});

test('of a burst, the newest content lands last and every caller waits for it', async () => {
  const seen = ['A', 'B', 'C'].map((data) => coalescedAtomicWrite(path, data).then(content));
  expect(await Promise.all(seen)).toEqual(['C', 'C', 'C']);
});

test('flushed coalesced writes never land on top of a direct one', async () => {
  for (let i = 0; i < 20; i++) void coalescedAtomicWrite(path, `checkpoint ${i}`);
  await flushCoalescedWrites(path);
  await atomicWriteFile(path, 'final');
  await flushCoalescedWrites(path);
  expect(await content()).toBe('final');
});

test('content that waited behind a failed write is still written', async () => {
  const unwritable = {} as unknown as string;
  const first = coalescedAtomicWrite(path, unwritable);
  await Promise.all([first, coalescedAtomicWrite(path, 'newer')]);
  expect(await content()).toBe('newer');

  await expect(coalescedAtomicWrite(path, unwritable)).rejects.toThrow();
  await coalescedAtomicWrite(path, 'newest');
  expect(await content()).toBe('newest');
});

test('a program that waits for everything written loses nothing', async () => {
  for (const data of ['A', 'B', 'C']) void coalescedAtomicWrite(path, data);
  void atomicWriteFile(join(folder, 'b.json'), 'b');
  await allWritten();
  expect(await content()).toBe('C');
  expect(await readdir(folder)).toEqual(['a.json', 'b.json']);
});

test('a copy set aside keeps what a damaged file held; a missing one is no error', async () => {
  await copyAside(path);
  await atomicWriteFile(path, '{"half');
  await copyAside(path);
  const copy = (await readdir(folder)).find((name) => name.startsWith('a.json.invalid-'));
  expect(await readFile(join(folder, copy!), 'utf8')).toBe('{"half');
});
