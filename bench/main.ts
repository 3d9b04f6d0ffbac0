// `npm run bench`: how quickly the app opens, rings and falls silent, and how the backend takes a busy minute.
// `npm run bench -- opening` (or `alarm`, `backend`) runs one part. The figures are only as steady as the machine is idle.
import { measureAlarm } from './alarm.ts';
import { measureBusyMinutes } from './busyMinutes.ts';
import { measureOpening } from './opening.ts';

const parts = { opening: measureOpening, alarm: measureAlarm, backend: measureBusyMinutes };
const chosen = process.argv.slice(2);

for (const name of chosen) {
  if (!(name in parts)) throw new Error(`There is no part "${name}". Choose from: ${Object.keys(parts).join(', ')}.`);
}
for (const [name, measure] of Object.entries(parts)) {
  if (!chosen.length || chosen.includes(name)) await measure();
}
