import { nearestOption, rowAt, rowInBand, stepOption, type WheelRow } from './wheelRows.ts';

interface WheelState {
  rows: readonly WheelRow[];
  /** Where each row begins. */
  offsets: readonly number[];
  /** The chosen row, -1 for none. */
  chosen: number;
  /** The space above the first row. */
  paddingTop: number;
  /** Swipes, drags and the mouse wheel choose. */
  allowScroll: boolean;
  /** A press on a row chooses it. */
  allowTap: boolean;
  /** No hand can move the list, so a press that slips still chooses the row where it began. */
  isFixed?: boolean;
  /** A drag with the mouse chooses only where it ends. */
  choosesOnRelease?: boolean;
  onchoose: (index: number) => void;
  /** Somebody takes hold of this wheel. */
  onactivate?: () => void;
}

/** A finger that moves further doesn't tap. */
const tapDistance = 6;
/** Movements of the mouse wheel or a touchpad that follow each other faster belong together. */
const turnPause = 200;

/**
 * The gestures of a wheel, on the scrolling element that holds its rows. Fingers scroll it natively, so that it follows
 * them at the speed of the screen and comes to rest on a row by itself; a mouse drags it.
 */
export function createWheel(list: HTMLElement, read: () => WheelState) {
  /** The end of a movement of our own: rows that pass the band meanwhile aren't chosen. */
  let destination: number | undefined;
  /** Where that movement left the list. Its last scroll event comes later, and is nobody's choice. */
  let placedAt: number | undefined;
  let arrival: ReturnType<typeof setTimeout> | undefined;
  let press: { id: number; y: number; scrollTop: number; row: number; isTap: boolean; isDrag: boolean } | undefined;
  let lastScroll = 0;
  let turn = { time: -turnPause, step: 0, distance: 0 };

  function arrive(): void {
    clearTimeout(arrival);
    destination = undefined;
    list.style.scrollSnapType = '';
  }

  function moveTo(index: number, behavior: 'smooth' | 'instant'): void {
    const top = read().offsets[index];
    if (top === undefined) return;
    const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
    clearTimeout(arrival);
    destination = placedAt = top;
    list.scrollTo({ top, behavior: isStill ? 'instant' : behavior });
    if (Math.abs(list.scrollTop - top) < 1) arrive();
    // In case something holds it up on the way.
    else arrival = setTimeout(arrive, 1000);
  }

  function choose(index: number): void {
    if (index >= 0 && index !== read().chosen) read().onchoose(index);
  }

  function handleScroll(): void {
    lastScroll = Date.now();
    if (destination !== undefined) {
      if (Math.abs(list.scrollTop - destination) < 1) arrive();
      return;
    }
    if (placedAt !== undefined && Math.abs(list.scrollTop - placedAt) < 1) return;
    placedAt = undefined;
    const { rows, offsets, chosen, allowScroll, choosesOnRelease } = read();
    if (choosesOnRelease && press?.isDrag) return;
    const inBand = rowInBand(offsets, list.scrollTop);
    // Keys may have chosen a row that the wheel itself would pass over.
    if (allowScroll && inBand !== chosen) choose(nearestOption(rows, inBand));
  }

  /** One row for each notch of a mouse wheel; a touchpad sends many small turns, which add up to rows. */
  function handleTurn(event: WheelEvent): void {
    const { rows, offsets, chosen, allowScroll, onactivate } = read();
    const step = Math.sign(event.deltaY);
    if (!allowScroll || !step) return;
    event.preventDefault();
    event.stopPropagation();
    onactivate?.();
    const isNew = event.timeStamp - turn.time > turnPause || step !== turn.step || event.deltaMode > 0;
    const distance = isNew ? Infinity : turn.distance + Math.abs(event.deltaY);
    const isEnough = distance >= (offsets[1] ?? 0);
    turn = { time: event.timeStamp, step, distance: isEnough ? 0 : distance };
    if (!isEnough) return;
    const index = chosen < 0 ? nearestOption(rows, rowInBand(offsets, list.scrollTop)) : stepOption(rows, chosen, step);
    choose(index);
    moveTo(index, 'smooth');
  }

  function handleDown(event: PointerEvent): void {
    if (!event.isPrimary || (event.pointerType === 'mouse' && event.button !== 0)) {
      press = undefined;
      return;
    }
    const { offsets, paddingTop, allowScroll, isFixed, onactivate } = read();
    onactivate?.();
    // A finger that stops the turning wheel doesn't choose the row under it.
    const isTap = isFixed || Date.now() - lastScroll > 80 || destination !== undefined;
    arrive();
    const position = event.clientY - list.getBoundingClientRect().top + list.scrollTop - paddingTop;
    press = {
      id: event.pointerId,
      y: event.clientY,
      scrollTop: list.scrollTop,
      row: rowAt(offsets, position),
      isTap,
      isDrag: allowScroll && event.pointerType === 'mouse'
    };
    if (press.isDrag || isFixed) list.setPointerCapture(event.pointerId);
  }

  function handleMove(event: PointerEvent): void {
    if (event.pointerId !== press?.id) return;
    const distance = event.clientY - press.y;
    if (Math.abs(distance) > tapDistance && !read().isFixed) press.isTap = false;
    if (!press.isDrag || press.isTap) return;
    list.style.scrollSnapType = 'none';
    list.scrollTo({ top: press.scrollTop - distance, behavior: 'instant' });
  }

  function handleUp(event: PointerEvent): void {
    if (event.pointerId !== press?.id) return;
    const { isTap, isDrag, row } = press;
    press = undefined;
    const { rows, offsets, allowTap, choosesOnRelease } = read();
    if (isTap ? allowTap : isDrag && choosesOnRelease) {
      const index = nearestOption(rows, isTap ? row : rowInBand(offsets, list.scrollTop));
      choose(index);
      moveTo(index, 'smooth');
    } else if (isDrag) moveTo(read().chosen, 'smooth');
  }

  /** The browser took the touch over, to scroll, or the system did. */
  function handleCancel(event: PointerEvent): void {
    if (event.pointerId !== press?.id) return;
    if (press.isDrag) moveTo(read().chosen, 'smooth');
    press = undefined;
  }

  const listeners = new AbortController();
  const { signal } = listeners;
  list.addEventListener('scroll', handleScroll, { signal, passive: true });
  list.addEventListener('wheel', handleTurn, { signal, passive: false });
  list.addEventListener('pointerdown', handleDown, { signal });
  list.addEventListener('pointermove', handleMove, { signal });
  list.addEventListener('pointerup', handleUp, { signal });
  list.addEventListener('pointercancel', handleCancel, { signal });

  return {
    moveTo,
    destroy() {
      clearTimeout(arrival);
      listeners.abort();
    }
  };
}
