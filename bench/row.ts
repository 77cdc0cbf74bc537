/** One line of the table that `npm run bench` prints. */
export interface BenchRow {
  name: string;
  /** With its unit: "0.4 ms". */
  value: string;
  note?: string;
}
