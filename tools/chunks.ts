// Which modules travel together. Left to itself, the bundler makes a file for every combination of pages that share
// something, and the day's plan comes in 150 files. A phone pays for each, even when it has them all in its cache.
import type { Plugin } from 'vite';

/** The router starts in two steps, and no page's code may run before it has. */
const routerEntry = /\/kit\/src\/runtime\/client\/entry\.js$/;
const router = /\/kit\/src\/runtime\/client\/client-entry\.js$|\/client-optimized\/app\.js$/;
const frame = /\/src\/routes\/(\(dynamic\)\/)?\+layout\.\w+$/;

/** What people wait for. Modules that the same ones of these need come as one file. */
const starts = {
  landing: /\/\(site\)\/\+page\.\w+$/,
  welcome: /\/members\/\+page\.\w+$/,
  services: /\/components\/Services\.svelte$/,
  plan: /\/\(dynamic\)\/app\/(\+layout|dashboard\/\+page)\.\w+$/
};
type Start = keyof typeof starts;
/** The plan is opened most, so what it shares comes in few files. With the public pages that is very little. */
const sharedWithPlan: Record<Start, string> = {
  landing: 'frame',
  welcome: 'frame',
  services: 'member',
  plan: 'member'
};
/** They share some of that, and must not get the rest with it: visitors would wait for it, a TV would run it. */
const visitorPages = /\/(\(site\)|members)\/.*\+(page|layout)\.\w+$/;
const tvPages = /\/routes\/tv\/(.*\/)?\+(page|layout)\.\w+$/;

/** The index of the component library names all its parts. The bundler knows better who needs which, but for dialogs. */
const otherWidgets = /\/bits-ui\/dist\/bits\/(?!dialog\/|utilities\/)[^/]+\/|\/@(internationalized|floating-ui)\//;
/** The router wants a file for each of these. */
const isEntry = (id: string) => /\/(client-optimized\/app\.js|\+\w+\.(svelte|ts))$/.test(id);

/**
 * Tells the browser to compile a whole file as it arrives, on a thread of its own, and to keep all of that for the next
 * visit. Else every function is compiled when it is first called, at each start anew, while the page stands still.
 */
const compileAtOnce = '//# allFunctionsCalledOnLoad';
const startPackages = /\/@firebase\/(auth|firestore)\/(?!.*lite)/;

export function chunks(): Plugin {
  const names = new Map<string, string | null>();
  return {
    name: 'chunks',
    apply: 'build',
    applyToEnvironment: ({ name }) => name === 'client',
    // Needed by a group that leaves its dependencies where they are.
    options: (options) => ({ ...options, preserveEntrySignatures: 'allow-extension' }),

    buildEnd() {
      const all = [...this.getModuleIds()];
      /** The modules that match, and all that they import. */
      const neededBy = (pattern: RegExp, { onDemandToo = false } = {}) => {
        const found = new Set(all.filter((id) => pattern.test(id)));
        if (all.some((id) => routerEntry.test(id)) && !found.size) this.error(`No module matches ${pattern}.`);
        for (const id of found) {
          const { importedIds, dynamicallyImportedIds } = this.getModuleInfo(id)!;
          // The router itself can fetch every page.
          const isFollowed = onDemandToo && !id.includes('/node_modules/');
          for (const imported of [...importedIds, ...(isFollowed ? dynamicallyImportedIds : [])]) {
            if (!otherWidgets.test(imported)) found.add(imported);
          }
        }
        return found;
      };
      const claim = (modules: Iterable<string>, nameOf: (id: string) => string | null) => {
        for (const id of modules) if (!names.has(id)) names.set(id, isEntry(id) ? null : nameOf(id));
      };

      claim(neededBy(routerEntry), () => null);
      claim(neededBy(router), () => 'router');
      claim(neededBy(frame), () => 'frame');

      const needs = Object.values(starts).map((pattern) => neededBy(pattern));
      const users = [...needs, neededBy(visitorPages), neededBy(tvPages, { onDemandToo: true })];
      const plan = neededBy(starts.plan);
      for (const [index, start] of (Object.keys(starts) as Start[]).entries()) {
        claim(needs[index]!, (id) => {
          const usage = users.map((user) => Number(user.has(id)));
          if (usage.filter(Boolean).length === 1) return start;
          return plan.has(id) ? sharedWithPlan[start] : usage.join('');
        });
      }
    },

    outputOptions(options) {
      const splitting = typeof options.codeSplitting === 'object' ? options.codeSplitting : {};
      const group = { name: (id: string) => names.get(id) ?? null, includeDependenciesRecursively: false };
      const isForStart = (id: string) => names.has(id) || startPackages.test(id);
      return {
        ...options,
        codeSplitting: { ...splitting, groups: [...(splitting.groups ?? []), group] },
        postBanner: ({ moduleIds }) => (moduleIds.some(isForStart) ? compileAtOnce : '')
      };
    }
  };
}
