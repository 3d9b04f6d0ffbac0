/** How often everything is measured. */
export const rounds = Number(process.env.ROUNDS) || 5;

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;

const seconds = (milliseconds: number) => (milliseconds / 1000).toFixed(2);

/** "1.20 s (1.10–1.45)": the median, the quickest and the slowest. */
export const withSpread = (times: number[]) =>
  `${seconds(median(times))} s (${seconds(Math.min(...times))}–${seconds(Math.max(...times))})`;

/** The first row holds the headings. */
export function printTable(rows: string[][]): void {
  const widths = rows[0]!.map((_, column) => Math.max(...rows.map((row) => row[column]!.length)));
  const pad = (cell: string, column: number) => (column ? cell.padStart(widths[column]!) : cell.padEnd(widths[0]!));
  console.log(`\n${rows.map((row) => row.map(pad).join('   ')).join('\n')}`);
}
