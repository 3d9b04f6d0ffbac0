import { fetchReportData, subscribeMedRoutines, type ReportData } from '#stores/activity/reportData.ts';
import { clockOf } from '#stores/records/clocks.ts';
import { rangeMoments, type DateRange } from '#ui/pickers/dateRange.ts';

/** A skeleton that went away sooner would only flicker. */
const shortestWait = 300;

/** One senior's report, live. Only the latest load delivers, and one that fails keeps what was known of its period. */
export function createLiveReport() {
  let data = $state.raw<ReportData>();
  let isWaiting = $state(true);
  let isAnswered = $state(false);
  let hasFailed = $state(false);
  let loaded = '';
  let stop = () => {};

  function handleData(fresh: ReportData): void {
    const { bpReadings, glucoseReadings, medSchedules } = fresh;
    isAnswered = true;
    hasFailed = !bpReadings || !glucoseReadings || !medSchedules;
    data = {
      ...fresh,
      bpReadings: bpReadings ?? data?.bpReadings ?? null,
      glucoseReadings: glucoseReadings ?? data?.glucoseReadings ?? null,
      medSchedules: medSchedules ?? data?.medSchedules ?? null
    };
  }

  function load(seniorId: string, range: DateRange): void {
    stop();
    const wanted = [seniorId, range.start, range.end].join();
    if (wanted !== loaded) data = undefined;
    loaded = wanted;
    isWaiting = true;
    isAnswered = hasFailed = false;
    const timer = setTimeout(() => (isWaiting = false), shortestWait);

    const days = rangeMoments(range);
    let latestLists: string | null = null;
    let stopLists = () => {};
    // The routines come first: without them, a senior who only takes pills would seem to have no data.
    const stopRoutines = subscribeMedRoutines(seniorId, (routines) => {
      // They also tell when her days begin.
      const period = clockOf(seniorId).span(days.from, days.to);
      const lists = routines && [period.from, period.to, ...routines.map(({ id }) => id)].join();
      if (routines && lists === latestLists) return;
      latestLists = lists;
      stopLists();
      if (routines) stopLists = fetchReportData(seniorId, routines, period, handleData);
      else isAnswered = hasFailed = true;
    });
    stop = () => {
      clearTimeout(timer);
      stopRoutines();
      stopLists();
    };
  }

  return {
    load,
    stop: () => stop(),
    get data() {
      return data;
    },
    get isLoading() {
      return isWaiting || !isAnswered;
    },
    get hasFailed() {
      return hasFailed;
    }
  };
}
