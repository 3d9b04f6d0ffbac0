import { PUBLIC_APP_CODE, PUBLIC_WEB_VERSION } from '$app/env/public';
import type { ActionReport } from '../stores/eventBus.ts';
import { getNativeLogLines } from '../stores/log.ts';
import { apiUrl } from './build.ts';
import { ActionGroup, timeUnits } from './constants.ts';
import { getDeviceFacts } from './deviceFacts.ts';
import { http } from './http.ts';
import { isPageLeft } from './leaving.ts';
import { isNative } from './native.ts';
import { waitUntilVisible } from './visibility.ts';

const repeatTime = 5 * timeUnits.SECOND;

function parse(description: string): unknown {
  if (!description) return undefined;
  try {
    return JSON.parse(description);
  } catch {
    return description;
  }
}

/** Reports are extras: one that can't be delivered is gone, and nobody is troubled with it. */
async function post(report: Omit<ActionReport, 'group'> & { group: string }, facts: object): Promise<void> {
  if (!navigator.onLine) return;
  try {
    const { visitorId, appVersion, deviceInfo, browserInfo } = getDeviceFacts();
    const description = {
      appCode: PUBLIC_APP_CODE,
      appVersion: (isNative && appVersion) || PUBLIC_WEB_VERSION,
      ...facts,
      deviceInfo: deviceInfo ?? undefined,
      browserInfo: browserInfo ?? undefined
    };
    await http('POST', `${apiUrl}/api/multi/send-action`, {
      visitorId: (await visitorId) ?? 'Unknown',
      ...report,
      description: JSON.stringify(description, null, 2)
    });
  } catch {
    // `http` has logged it on the device.
  }
}

/** Posts a report unless the very same one was handled a moment ago. */
function poster(send: (report: ActionReport) => Promise<void>) {
  const recent = new Map<string, number>();
  return async (report: ActionReport): Promise<void> => {
    const now = Date.now();
    for (const [signature, time] of recent) if (now - time > repeatTime) recent.delete(signature);
    const signature = JSON.stringify(report);
    if (recent.has(signature)) return;
    recent.set(signature, now);
    await send(report);
  };
}

/** The TV's reports. */
export const sendActionError = poster((report) =>
  post(report, { error: parse(report.description), datetime: new Date().toLocaleString() })
);

/** The reports of phones, tablets and browsers. */
export const sendActionErrorReport = poster((report) =>
  post(
    { ...report, group: `ERROR_${report.group}` },
    {
      appBuild: isNative ? getDeviceFacts().appVersion : undefined,
      error: parse(report.description),
      datetime: new Date().toISOString(),
      nativeLogs: isNative ? getNativeLogLines(50) : undefined
    }
  )
);

/** A statistics action, sent without queue or repeat check. */
export function sendRecommendedAppClick(appKey: string): Promise<void> {
  const report = { command: 'RECOMMENDED_APP', value: `Clicked Recommended App: ${appKey}`, description: '' };
  return post({ ...report, group: ActionGroup.STATISTICS }, { datetime: new Date().toLocaleString() });
}

/**
 * Takes reports at any time and hands them on one by one while the page is visible, without direct repeats. A page that
 * is left takes along what its leaving has broken off.
 */
export function createReportQueue(send: (report: ActionReport) => Promise<void>) {
  const waiting: ActionReport[] = [];
  let isDraining = false;
  let last = { signature: '', time: 0 };

  async function drain(): Promise<void> {
    if (isDraining) return;
    isDraining = true;
    await waitUntilVisible();
    for (let report = waiting.shift(); report; report = waiting.shift()) {
      const signature = [report.group, report.command, report.value].join('-');
      if (signature === last.signature && Date.now() - last.time < repeatTime) continue;
      try {
        await send(report);
      } catch (error) {
        console.error('Failed to send action error:', error);
      }
      last = { signature, time: Date.now() };
    }
    isDraining = false;
  }

  async function add(report: ActionReport): Promise<void> {
    if (await isPageLeft()) return;
    waiting.push(report);
    await drain();
  }

  return (report: ActionReport): void => void add(report);
}
