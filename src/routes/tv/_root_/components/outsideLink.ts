import { get } from 'svelte/store';
import { deviceInfo } from '#lib/app-template/stores/model.ts';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { isNative } from '#lib/multi/utils/native.ts';

/** For links out of the app: many TVs have no browser, and nothing would happen. */
export function handleOutsideLink(event: MouseEvent): void {
  if (!isNative || get(deviceInfo)?.hasBrowser !== false) return;
  event.preventDefault();
  eventBus.emit('controlDialogNoBrowserFound', { isOpen: true });
}
