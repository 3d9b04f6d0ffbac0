import { CapacitorException, ExceptionCode, type PluginListenerHandle } from '@capacitor/core';

type Methods<Name extends string, Result> = Record<Name, () => Promise<Result>>;

const methods = <Name extends string, Result>(names: Name[], run: (name: Name) => Promise<Result>) =>
  Object.fromEntries(names.map((name) => [name, () => run(name)])) as Methods<Name, Result>;

export const unimplemented = (message = 'Not implemented on web.') =>
  new CapacitorException(message, ExceptionCode.Unimplemented);

/** Methods that fail in a browser; their callers cope. */
export const failing = <Name extends string>(...names: Name[]) =>
  methods<Name, never>(names, () => Promise.reject(unimplemented()));

/** Methods without effect in a browser, and that say so. */
export const warning = <Name extends string>(...names: Name[]) =>
  methods<Name, void>(names, async (name) => console.warn(`${name} is not implemented on web.`));

export const silent = <Name extends string>(...names: Name[]) => methods<Name, void>(names, async () => {});

/** A listener that never hears anything: its own handle, and a promise of it. */
export function deafListener(event: string, warns = true): Promise<PluginListenerHandle> & PluginListenerHandle {
  if (warns) console.warn(`event ${event} is not implemented on web`);
  const handle = { remove: async () => {} };
  return Object.assign(Promise.resolve(handle), handle);
}
