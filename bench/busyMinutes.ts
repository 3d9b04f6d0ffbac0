// Ten times the alarms should cost the backend ten times as much, and no more.
import { execFileSync } from 'node:child_process';
import type { BusyMinute } from './busyMinute.ts';
import { median, printTable, rounds, withSpread } from './figures.ts';

export function measureBusyMinutes(): void {
  const rows = [2000, 20_000].map((alarms) => {
    const command = ['--expose-gc', 'bench/busyMinute.ts', String(alarms)];
    const run = () => JSON.parse(execFileSync(process.execPath, command, { encoding: 'utf8' })) as BusyMinute;
    const runs = Array.from({ length: rounds }, run);
    const times = runs.map(({ milliseconds }) => milliseconds);
    const bytes = median(runs.map((one) => one.bytes));
    return [
      alarms.toLocaleString('en-US'),
      withSpread(times),
      `${(median(times) / alarms).toFixed(2)} ms`,
      `${Math.round(bytes / 1e6)} MB`,
      `${(bytes / alarms / 1000).toFixed(1)} kB`
    ];
  });
  printTable([['Alarms in one minute', `to ring all, median of ${rounds}`, 'each', 'memory held', 'each'], ...rows]);
}
