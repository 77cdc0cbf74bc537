import { execFile } from 'node:child_process';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test, vi } from 'vitest';
import { platform } from '../../../platform';
import { exportWordDoc, sanitizeFilename } from './saveExport';
import { bulletLevels } from './wordDocument';

const MINUTES = `# Minutes

## Tasks
- [x] Order **poles**
  - [ ] in \`Molde\`

| Port | Opens |
*In short*
See [the plan](https://example.com) and _wait_.
***Read*** plan_2024_final.pdf, 2 * 3 * 4 m, and draft\\_1.`;

test('minutes become a Word file with headings, levels, ticks and spans', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orbelo-word-'));
  const path = join(folder, 'minutes.docx');
  vi.spyOn(platform.system, 'openPath').mockResolvedValue();
  const save = vi.spyOn(platform.dialogs, 'save').mockResolvedValue(path);
  try {
    const title = 'Q3: plan/budget';
    const reply = await exportWordDoc({ markdown: MINUTES, title, suggestedName: '' });
    expect(reply).toEqual({ saved: true, path });
    expect(save.mock.lastCall?.[0].defaultName).toBe('Q3- plan-budget.docx');
    expect(await readdir(folder)).toEqual(['minutes.docx']);
    expect(await paragraphsOf(path)).toEqual([
      'Title: Minutes',
      'Heading1: Tasks',
      'ListParagraph 0: ☑ Order [b]poles',
      'ListParagraph 1: ☐ in [Courier New]Molde',
      '| Port | Opens |',
      '[i]In short',
      'See the plan and [i]wait.',
      '[b][i]Read plan_2024_final.pdf, 2 * 3 * 4 m, and draft_1.',
    ]);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
});

/** Read with Python, which knows nothing of how it was written. */
async function paragraphsOf(path: string): Promise<string[]> {
  const script = `
import sys, zipfile, json
import xml.etree.ElementTree as tree
W = '{http://schemas.openxmlformats.org/wordprocessingml/2006/main}'
body = tree.fromstring(zipfile.ZipFile(sys.argv[1]).read('word/document.xml'))
lines = []
for p in body.iter(W + 'p'):
  style, level = p.find('.//' + W + 'pStyle'), p.find('.//' + W + 'ilvl')
  line = '' if style is None else style.get(W + 'val') + ('' if level is None else ' ' + level.get(W + 'val')) + ': '
  for r in p.iter(W + 'r'):
    font = r.find('.//' + W + 'rFonts')
    if r.find('.//' + W + 'b') is not None: line += '[b]'
    if r.find('.//' + W + 'i') is not None: line += '[i]'
    if font is not None: line += '[' + font.get(W + 'ascii') + ']'
    line += ''.join(t.text for t in r.iter(W + 't'))
  lines.append(line)
print(json.dumps(lines))`;
  const { stdout } = await promisify(execFile)('python3', ['-c', script, path]);
  return JSON.parse(stdout);
}

test('list levels follow the white space, a tab counting four', () => {
  const levels = bulletLevels();
  const levelsOf = (...indents: string[]) => indents.map((indent) => levels.levelFor(indent));
  expect(levelsOf('', '  ', '    ', ' ', '\t', '')).toEqual([0, 1, 2, 1, 2, 0]);
  expect(levelsOf(...Array.from({ length: 11 }, (_, depth) => ' '.repeat(depth)))).toEqual([
    0, 1, 2, 3, 4, 5, 6, 7, 8, 8, 8,
  ]);
});

test.each([
  ['  ', 'meeting-minutes'],
  ['a'.repeat(400), 'a'.repeat(120)],
  ['会'.repeat(120), '会'.repeat(66)],
])('the file of "%s" is called "%s"', (name, file) => expect(sanitizeFilename(name)).toBe(file));
