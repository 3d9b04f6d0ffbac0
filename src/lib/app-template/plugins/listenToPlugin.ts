import type { PluginListenerHandle } from '@capacitor/core';

/** A native plugin that raises events; `Events` gives each event's payload. */
export interface PluginWithEvents<Events> {
  addListener<Event extends keyof Events & string>(
    event: Event,
    callback: (payload: Events[Event]) => void
  ): Promise<PluginListenerHandle>;
  /** Never there: it only tells the compiler which events the plugin has. */
  readonly events?: Events;
}

/**
 * Listens to a plugin event and returns the function that stops it. The native side hands out its listener later, so a
 * component that has gone by then must not be called any more.
 */
export function listenToPlugin<Events, Event extends keyof Events & string>(
  plugin: PluginWithEvents<Events>,
  event: Event,
  callback: (payload: Events[Event]) => void,
  onError: (error: unknown) => void = (error) => console.warn(`No "${event}" events:`, error)
): () => void {
  let isStopped = false;
  const handle = plugin.addListener(event, (payload) => {
    if (!isStopped) callback(payload);
  });
  handle.catch(onError);
  return () => {
    isStopped = true;
    // Without a listener there is nothing to remove.
    handle.then(({ remove }) => remove()).catch(() => {});
  };
}
