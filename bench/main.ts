// `npm run bench`: how quickly the app opens, rings and falls silent, how the backend takes a busy minute, and
// how many records an alarm costs after five years.
// `npm run bench -- opening` (or `alarm`, `backend`) runs one part. The figures are only as steady as the machine is idle.
import { measureAlarm } from './alarm.ts';
import { measureBusyMinutes } from './busyMinutes.ts';
import { measureOpening } from './opening.ts';
import { measureReads } from './reads.ts';

async function measureBackend(): Promise<void> {
  measureBusyMinutes();
  await measureReads();
}

const parts = { opening: measureOpening, alarm: measureAlarm, backend: measureBackend };
const chosen = process.argv.slice(2);

for (const name of chosen) {
  if (!(name in parts)) throw new Error(`There is no part "${name}". Choose from: ${Object.keys(parts).join(', ')}.`);
}
for (const [name, measure] of Object.entries(parts)) {
  if (!chosen.length || chosen.includes(name)) await measure();
}
