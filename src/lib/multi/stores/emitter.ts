import type { ActionGroup } from '../utils/constants.ts';

/** An error or a statistics action on its way to the maker's API. */
export interface ActionReport {
  group: ActionGroup;
  /** An upper-case code of what was attempted. */
  command: string;
  value: string;
  /** A JSON text. */
  description: string;
}

/** What the core itself sends. Every other event takes any payload. */
interface CoreEvents {
  sendActionError: ActionReport;
  controlDialogGeneralError: {
    isOpen: boolean;
    errorTitle?: string;
    errorDescription?: string;
    closeCallback?: () => void;
  };
}

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- each dialog and its callers agree on their own payload
type Payload<Event extends string> = Event extends keyof CoreEvents ? CoreEvents[Event] : any;
type Callback<Event extends string> = (payload: Payload<Event>) => void;

export function createEmitter() {
  const callbacks = new Map<string, Set<(payload: never) => void>>();

  function off<Event extends string>(event: Event, callback: Callback<Event>): void {
    const registered = callbacks.get(event);
    registered?.delete(callback);
    if (!registered?.size) callbacks.delete(event);
  }

  /** Returns the function that removes the callback again. */
  function on<Event extends string>(event: Event, callback: Callback<Event>): () => void {
    callbacks.set(event, (callbacks.get(event) ?? new Set()).add(callback));
    return () => off(event, callback);
  }

  /** Calls everybody who was registered when it began, in order. The first one that fails ends it. */
  function emit<Event extends string>(event: Event, payload?: Payload<Event>): void {
    for (const callback of [...(callbacks.get(event) ?? [])]) callback(payload as never);
  }

  return { on, off, emit };
}

/** What lies under `eventBus`. Only error reports use it as it is: a failure of theirs must not be reported again. */
export const appEmitter = createEmitter();

const earlyReports: ActionReport[] = [];
const stopKeeping = appEmitter.on('sendActionError', (report) => earlyReports.length < 20 && earlyReports.push(report));

/** For the sender, which comes after the page: what has failed before it was there. */
export function takeEarlyReports(): ActionReport[] {
  stopKeeping();
  return earlyReports.splice(0);
}
