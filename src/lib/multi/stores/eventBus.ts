import { errorReporter } from '../utils/clientError.ts';
import { appEmitter, createEmitter } from './emitter.ts';

export type { ActionReport } from './emitter.ts';

const clientError = errorReporter('src/lib/multi/stores/eventBus');

/** An emitter that reports the failures of its callbacks. */
export function createEventBus(emitter = createEmitter()): typeof emitter {
  return {
    ...emitter,
    emit(event, payload) {
      try {
        emitter.emit(event, payload);
      } catch (error) {
        throw clientError(error, 'createEventBus.emit', 'CREATE_EVENT_BUS_EMIT', { params: { event, payload } });
      }
    }
  };
}

/** How components and services that don't know each other talk: global dialogs, the back key, error reports. */
export const eventBus = createEventBus(appEmitter);
