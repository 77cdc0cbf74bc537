import { mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { platform } from '../../platform';
import { extractZipTo, isSafeZipPath, readZipEntries } from './zipReader';
import { defaultZipMethod, dosDateTime, writeZipFile } from './zipWriter';

const userDataFile = (name = '') => join(platform.app.userDataPath(), name);
const bytes = (text: string) => Buffer.from(text);

test('a written archive is read again, a part of it into a folder', async () => {
  const path = userDataFile('lesson.zip');
  const order: string[] = [];
  const late = (text: string) => () => {
    order.push(text);
    return bytes(text);
  };
  await writeZipFile(path, [
    { name: 'lesson/å.md', data: late('# Boats') },
    { name: 'lesson/pictures/1.png', data: late('picture') },
    { name: 'notes.txt', data: late('') },
  ]);
  expect(order).toEqual(['# Boats', 'picture', '']);
  const wanted = new Set(['lesson/å.md', 'notes.txt', 'missing']);
  expect(await readZipEntries(path, wanted)).toEqual(
    new Map([
      ['lesson/å.md', bytes('# Boats')],
      ['notes.txt', bytes('')],
    ]),
  );
  await expect(readZipEntries(path, wanted, { maxBytes: 5 })).rejects.toThrow('too large');

  const folder = userDataFile('unpacked');
  await mkdir(folder);
  const pictures = new Set(['lesson/pictures/1.png']);
  const { extracted, skipped } = await extractZipTo(path, folder, pictures);
  expect(skipped).toEqual(['lesson/å.md', 'notes.txt']);
  expect(extracted.get('lesson/pictures/1.png')).toEqual({
    bytes: 7,
    sha256: '2cea274d0bedc39ec4ab6ba9e59ec889e3ed6fb56a1cf088a64d9b383378dc97',
  });
  expect(await readFile(join(folder, 'lesson/pictures/1.png'), 'utf8')).toBe('picture');
  const expectedBytes = new Map([['lesson/pictures/1.png', 8]]);
  await expect(extractZipTo(path, folder, pictures, { expectedBytes })).rejects.toThrow(
    'size mismatch',
  );
});

test('one stored file of three bytes makes an archive of 111', async () => {
  const path = userDataFile('small.zip');
  expect(await writeZipFile(path, [{ name: 'a.png', data: bytes('abc') }])).toEqual({ bytes: 111 });
  expect((await stat(path)).size).toBe(111);
});

test('a failed archive leaves the one before it, and nothing else', async () => {
  const path = join(userDataFile(), 'own', 'kept.zip');
  await mkdir(join(userDataFile(), 'own'));
  await writeFile(path, 'before');
  const entry = { name: 'a', data: bytes('a') };
  await expect(writeZipFile(path, [entry, entry])).rejects.toThrow('duplicate zip entry: a');
  await expect(writeZipFile(path, [{ ...entry, name: '../a' }])).rejects.toThrow('unsafe');
  expect(await readFile(path, 'utf8')).toBe('before');
  expect(await readdir(join(userDataFile(), 'own'))).toEqual(['kept.zip']);
});

test('an unsafe name anywhere fails the reading', async () => {
  const path = userDataFile('evil.zip');
  await writeZipFile(path, [{ name: 'xx/evil', data: bytes('!') }]);
  const evil = (await readFile(path, 'latin1')).replaceAll('xx/evil', '../evil');
  await writeFile(path, evil, 'latin1');
  await expect(readZipEntries(path, new Set())).rejects.toThrow('unsafe zip entry path: ../evil');
});

test('a changed byte fails the reading', async () => {
  const path = userDataFile('damaged.zip');
  await writeZipFile(path, [{ name: 'a.png', data: bytes('boats') }]);
  await writeFile(path, (await readFile(path, 'latin1')).replace('boats', 'goats'), 'latin1');
  await expect(readZipEntries(path, new Set(['a.png']))).rejects.toThrow(
    'damaged zip entry: a.png',
  );
});

test('no path that leads out of a folder is safe', () => {
  const unsafe = ['', 'a//b', '/a', 'C:/a', 'a/../b', './a', 'a/', 'a\\b', 'a\0', 'a'.repeat(1025)];
  expect(unsafe.filter(isSafeZipPath)).toEqual([]);
  expect(isSafeZipPath('lesson/extractions/primary/topics.json')).toBe(true);
});

test('pictures and the like are stored, times fit the format', () => {
  const names = ['a/b.md', 'x.PNG', 'name', 'a.tar.gz', '.jpg'];
  expect(names.map(defaultZipMethod)).toEqual(['deflate', 'store', 'deflate', 'store', 'deflate']);
  expect(dosDateTime(new Date(1975, 4, 3, 13, 45, 59))).toEqual({
    time: 13 * 2048 + 45 * 32 + 29,
    date: 5 * 32 + 3,
  });
});
