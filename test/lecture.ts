import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { SAMPLE_RATE, wavHeader } from '../main/recording/sound/wav';
import { sessionFolder, sessionId, writeJson } from './profile';

// What lectures and documents of the study space hold, for tests.

export interface Item {
  fields: Record<string, string>;
  sources?: string[];
}

/** Makes the session a lecture that was read for studying, or whatever else its space and lens say. */
export async function writeLecture(
  userData: string,
  artifacts: Record<string, Item[]>,
  { number = 0, lensId = 'student', space = 'study' } = {},
): Promise<void> {
  const folder = sessionFolder(userData, number);
  const path = join(folder, 'session.json');
  const session = JSON.parse(await readFile(path, 'utf8'));
  await writeJson(path, { ...session, space });
  const at = '2025-06-02T08:00:00.000Z';
  await writeJson(join(folder, 'extractions.json'), {
    schemaVersion: 1,
    extractions: [{ id: 'primary', lensId, createdAt: at, updatedAt: at }],
  });
  for (const [artifactTypeId, items] of Object.entries(artifacts)) {
    await writeJson(join(folder, `${artifactTypeId}.json`), {
      schemaVersion: 1,
      sessionId: sessionId(number),
      extractionId: 'primary',
      artifactTypeId,
      items: items.map((item, index) => ({ id: `a${index}`, reviewed: false, ...item })),
    });
  }
}

/** A tone whose pitch rises with each second, and a picture for each that is redder than the last. */
export async function writeRecording(userData: string, lengthSec: number, number = 0) {
  const folder = sessionFolder(userData, number);
  await mkdir(join(folder, 'mic'), { recursive: true });
  await mkdir(join(folder, 'screenshots'), { recursive: true });
  const samples = Int16Array.from({ length: lengthSec * SAMPLE_RATE }, (_, index) => {
    const hz = 200 + 100 * Math.floor(index / SAMPLE_RATE);
    return Math.round(4000 * Math.sin((2 * Math.PI * hz * index) / SAMPLE_RATE));
  });
  await writeFile(
    join(folder, 'mic', '000000.wav'),
    Buffer.concat([wavHeader(samples.byteLength), Buffer.from(samples.buffer)]),
  );
  for (let sec = 0; sec < lengthSec; sec++) {
    const background = { r: 12 * sec, g: 90, b: 120 };
    const picture = sharp({ create: { width: 640, height: 360, channels: 3, background } });
    await picture.jpeg().toFile(join(folder, 'screenshots', `${String(sec).padStart(6, '0')}.jpg`));
  }
}

/** Makes the session one that came from a PDF, a page and an utterance for each of these texts. */
export async function writeDocument(userData: string, pages: string[], number = 0): Promise<void> {
  const folder = sessionFolder(userData, number);
  const utterancePage = Object.fromEntries(pages.map((_, index) => [`u${index}`, index + 1]));
  await writeFile(join(folder, 'source.pdf'), pdfOf(pages));
  await writeJson(join(folder, 'document.json'), {
    pdf: 'source.pdf',
    pageCount: pages.length,
    utterancePage,
  });
}

export function pdfOf(pages: string[]): string {
  const numbers = pages.map((_, index) => 4 + 2 * index);
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${numbers.map((n) => `${n} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ...pages.flatMap((text, index) => {
      const drawing = `BT /F1 28 Tf 60 300 Td (${text}) Tj ET`;
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 640 360] /Contents ${5 + 2 * index} 0 R /Resources << /Font << /F1 3 0 R >> >> >>`,
        `<< /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`,
      ];
    }),
  ];
  let file = '%PDF-1.4\n';
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  const start = file.length;
  const size = objects.length + 1;
  return `${file}xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`;
}
