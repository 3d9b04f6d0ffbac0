/** Recommended apps are texts of the language service: the key puts one into a list, its markup carries the facts. */
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import type { StringRecord } from '#lib/multi/texts/records.ts';
import { flavorKeyNamespace } from '#lib/multi/utils/build.ts';

export const successfullInstalledApps = persistedSyncStore<string[]>('cache.successfullInstalledApps:v1', [], {
  like: ['']
});

export const nameOf = ({ fullKey }: StringRecord) => fullKey.split('.').at(-1)!;
export const listKey = (group: string, kind: string) => `${flavorKeyNamespace}${group}.ACTIVE_${kind.toUpperCase()}`;

/** `kind`: "TV", "Mobile", "Tablet" or "Web". */
export function findRecommendedApps(records: StringRecord[], group: string, kind: string): StringRecord[] {
  const prefix = `${listKey(group, kind)}.`;
  return records.filter((record) => record.fullKey.startsWith(prefix) && !['title', 'body'].includes(nameOf(record)));
}

export function runsOn(body: string, cpuArch = ''): boolean {
  const abis = /data-supported-abis=["']([^"']*)["']/.exec(body)?.[1]?.split(',') ?? [];
  return abis.includes('unlimited') || abis.includes(cpuArch);
}

/** Empty for anything but the address of a web page or picture. */
function webAddress(address: string, base: string): string {
  try {
    const { protocol, href } = new URL(address, base);
    return address && /^https?:$/.test(protocol) ? href : '';
  } catch {
    return ''; // No address at all.
  }
}

export function readApp(body: string, base: string) {
  const fact = (name: string) => new RegExp(`data-${name}="([^"]*)"`).exec(body)?.[1] ?? '';
  return {
    name: fact('name'),
    appCode: fact('app-code'),
    iconUrl: webAddress(fact('icon-url'), base),
    siteUrl: webAddress(fact('site-url'), base),
    isOnGooglePlay: body.includes('data-available-on-google-play')
  };
}
