import { preloadCode } from '$app/navigation';
import type { RouteId } from '$app/types';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { delay } from '#lib/multi/utils/time.ts';

/** The routes of all pages for members, as the framework names them. */
const memberRoutes = __MEMBER_PAGES__.map((file) => file.replace(/^src\/routes|\/\+page\.svelte$/g, '') as RouteId);

const loaders = [
  () => import('./app/dashboard/components/CaregiverDashboardChooser.svelte'),
  ...memberRoutes.map((route) => () => preloadCode(route))
];

/** The page that is open gets the line and the processor first. */
const headStart = 2 * timeUnits.SECOND;

/**
 * Members go on using the app when the network drops, so all their pages are fetched ahead. One at a time: all at once
 * would freeze a phone for seconds. Returns the stop function.
 */
export function fetchMemberPages(): () => void {
  let isStopped = false;
  void delay(headStart).then(async () => {
    for (const load of loaders) {
      if (!isStopped) await load().catch(() => {}); // Fetched again when it is opened.
    }
  });
  return () => void (isStopped = true);
}
