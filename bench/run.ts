/// <reference types="vite/types/importMeta.d.ts" />
import type { BenchRow } from './row';

const files = import.meta.glob<{ default: () => Promise<BenchRow[]> }>([
  './*.ts',
  '!./run.ts',
  '!./row.ts',
]);

/** Runs one file after another, since rows measured side by side would slow each other. */
export async function runBenchmarks(wanted: string[]): Promise<void> {
  const names = Object.keys(files).filter(
    (file) => wanted.length === 0 || wanted.some((word) => file.includes(word)),
  );
  for (const name of names) {
    const rows = await (await files[name]!()).default();
    print(name.replace(/^\.\/|\.ts$/g, ''), rows);
  }
}

function print(title: string, rows: BenchRow[]): void {
  const width = Math.max(...rows.map((row) => row.name.length));
  const valueWidth = Math.max(...rows.map((row) => row.value.length));
  console.log(`\n${title}`);
  for (const row of rows) {
    console.log(
      `  ${row.name.padEnd(width)}  ${row.value.padStart(valueWidth)}  ${row.note ?? ''}`.trimEnd(),
    );
  }
}
