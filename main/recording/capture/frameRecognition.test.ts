import { chmod, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { userDataFile } from '../../store/foundations';
import { writeSession } from '../../store/testSessions';
import { pickBoxAt, pickNameFromOcr } from './framePicks';
import { ocrNameAtPoint, personBoxAtPoint } from './frameRecognition';

afterEach(() => vi.unstubAllEnvs());

const line = (text: string, x: number, y: number, confidence = 1) => ({
  ...{ text, confidence, x, y, w: 0.1, h: 0.02 },
});

test.each([
  { given: 'a name with a role', lines: [line('Tavi Roon (Host)', 0.45, 0.3)], name: 'Tavi Roon' },
  { given: 'a button', lines: [line('Mute Unmute', 0.45, 0.3)], name: null },
  { given: 'a name above the face', lines: [line('Tavi', 0.45, 0.7)], name: null },
  { given: 'a vague reading', lines: [line('Tavi', 0.45, 0.3, 0.4)], name: null },
  { given: 'two tiles', lines: [line('Far', 0.1, 0.3), line('Near', 0.45, 0.3)], name: 'Near' },
  { given: 'small letters', lines: [line('tavi roon', 0.45, 0.3)], name: 'tavi roon' },
])('below the point, $given: $name', ({ lines, name }) => {
  expect(pickNameFromOcr(lines, 0.5, 0.5)).toBe(name);
});

test('the smallest person around the point is meant, else one close by', () => {
  const crowd = { x: 0, y: 0, w: 1, h: 1 };
  const face = { x: 0.4, y: 0.5, w: 0.2, h: 0.3 };
  expect(pickBoxAt([crowd, face], 0.5, 0.4)).toMatchObject({ x: 0.4, y: 0.2 });
  expect(pickBoxAt([face], 0.65, 0.35)).toMatchObject({ x: 0.4 });
  expect(pickBoxAt([face], 0.9, 0.9)).toBeNull();
});

test('the program is asked about the screenshot, and only where there is one', async () => {
  await writeSession('seen', {}, { 'screenshots/000000.jpg': '' });
  const at = { sessionId: 'seen', screenshotPath: 'screenshots/000000.jpg', x: 0.5, y: 0.5 };
  expect(await ocrNameAtPoint(at)).toBeNull();

  const program = join(userDataFile(), 'visionocr');
  const answer = {
    lines: [line('Tavi Roon', 0.45, 0.3)],
    humans: [{ x: 0.4, y: 0.4, w: 0.2, h: 0.2 }],
  };
  await writeFile(
    program,
    `#!/bin/sh\nread path\necho noise\n[ -e "$path" ] && echo '${JSON.stringify(answer)}'\n`,
  );
  await chmod(program, 0o755);
  vi.stubEnv('ORBELO_VISIONOCR', program);
  expect(await ocrNameAtPoint(at)).toBe('Tavi Roon');
  expect(await personBoxAtPoint(at)).toMatchObject({ x: 0.4, w: 0.2 });
  expect(await ocrNameAtPoint({ ...at, screenshotPath: 'screenshots/../session.jpg' })).toBeNull();
});
