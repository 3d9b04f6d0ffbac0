import { on } from 'svelte/events';
import type { Attachment } from 'svelte/attachments';

const duration = 800;

/** Calls back when a finger or the mouse rests on the element. What it does there stays there. */
export function longPress(callback: () => void): Attachment<HTMLElement> {
  return (element) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const cancel = () => clearTimeout(timer);
    const handlers: Record<string, (event: Event) => void> = {
      pointerdown() {
        cancel();
        timer = setTimeout(callback, duration);
      },
      pointerup: cancel,
      pointerleave: cancel,
      pointercancel: cancel,
      click: () => {},
      contextmenu: (event) => event.preventDefault()
    };
    const stops = Object.entries(handlers).map(([type, handle]) =>
      on(element, type, (event) => {
        event.stopPropagation();
        handle(event);
      })
    );
    return () => {
      cancel();
      for (const stop of stops) stop();
    };
  };
}
