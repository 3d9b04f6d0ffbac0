import type { ListRecord } from '#lib/multi/texts/records.ts';
import { apiUrl } from '#lib/multi/utils/build.ts';
import { formTimeout, http } from '#lib/multi/utils/http.ts';

/** One list, fresh from the maker's API. Empty when there is none within ten seconds: the caller keeps what it has. */
export async function fetchList(listKey: string, warning: string): Promise<ListRecord[]> {
  const query = { lag: 'US', listKey, lastTimestamp: '0' };
  const reply = await http<ListRecord[]>('GET', `${apiUrl}/api/multi/get-lists`, query, formTimeout).catch(
    () => undefined
  );
  if (Array.isArray(reply?.data) && reply.data.length) return reply.data;
  console.warn(warning);
  return [];
}
