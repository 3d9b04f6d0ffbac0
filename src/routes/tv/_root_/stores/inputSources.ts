import { get, writable } from 'svelte/store';
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import type { TvInput } from '#lib/app-template/plugins/essentialsPlugin.ts';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { isNative } from '#lib/multi/utils/native.ts';

/** One input of the set. Label and icon are the user's once it has been seen. */
export interface InputSource {
  id: string;
  label: string;
  /** One of `inputIcons`. */
  icon: string;
  type: number;
  tvInput: TvInput;
  isAvailable: boolean;
}

const clientError = errorReporter('src/tovira/routes/tv/_root_/stores/inputSources');

export const inputSources = persistedSyncStore<InputSource[]>('stores.inputSources.inputSources', [], {
  like: [{ id: '' }]
});
export const activeInputSourceId = persistedSyncStore<string | null>('stores.inputSources.activeInputSourceId', null, {
  like: ''
});
export const isRefreshingInputSources = writable(false);

export const inputIcons = {
  HDMI: 'drex-icon-input-source-hdmi',
  AV: 'drex-icon-input-source-av',
  Component: 'drex-icon-input-source-component',
  Cast: 'drex-icon-input-source-cast',
  USB: 'drex-icon-input-source-usb',
  DisplayPort: 'drex-icon-input-source-display-port'
};

/** The numbers are Android's input types. */
export function inputIconForType(type: number): string {
  if (type === 1004) return inputIcons.Component;
  if ([1001, 1002, 1003].includes(type)) return inputIcons.AV;
  return [1005, 1006, 1008].includes(type) ? inputIcons.DisplayPort : inputIcons.HDMI;
}

/** An input that has gone stays in the list, so that it has its name again when it returns. */
export function mergeInputs(known: InputSource[], reported: TvInput[]): InputSource[] {
  const kept = known.map((source) => {
    const tvInput = reported.find(({ id }) => id === source.id);
    return tvInput ? { ...source, type: tvInput.type, tvInput, isAvailable: true } : { ...source, isAvailable: false };
  });
  const added = reported
    .filter(({ id }) => !known.some((source) => source.id === id))
    .map((tvInput) => {
      const { id, label, type } = tvInput;
      return { id, label, icon: inputIconForType(type), type, tvInput, isAvailable: true };
    });
  return [...kept, ...added];
}

/** Asks the set which inputs it has. Never fails. */
export async function refreshInputSources(): Promise<void> {
  if (!isNative) return;
  isRefreshingInputSources.set(true);
  try {
    const { inputs } = await Essentials.getInputs();
    inputSources.update((known) => mergeInputs(known, inputs));
    const [only, another] = get(inputSources).filter(({ isAvailable }) => isAvailable);
    if (only && !another) activeInputSourceId.set(only.id);
  } catch (error) {
    clientError(error, 'refreshInputSources', 'INITIALIZE_INPUT_SOURCES_STORES', { shouldSendLog: false });
  } finally {
    isRefreshingInputSources.set(false);
  }
}
