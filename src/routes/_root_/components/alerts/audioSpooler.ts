import { timeUnits } from '#lib/multi/utils/constants.ts';

/*
 * Rings the alarm: one looping sound, started at once or after a delay, kept going when something interrupts it, and
 * replaced by vibration where no sound is allowed. Every start and stop raises `generation`, and whatever began under an
 * older one does nothing: a stopped alarm can't come back.
 */

const source = '[_root_/components/alerts/audioSpooler]';
const period = 3 * timeUnits.SECOND;
const vibration = [500, 200, 500, 200, 500];

const routineSound = '/sounds/alarm-routine.mp3';
const noteSound = '/sounds/alarm-ringtone.mp3';
/** The second one is played when the first one can't be. */
const sounds = { routine: [routineSound, noteSound], note: [noteSound, routineSound] };
export type AlarmKind = keyof typeof sounds;

let element: HTMLAudioElement | undefined;
let generation = 0;
let timer: ReturnType<typeof setTimeout> | undefined;

export function bindAudioElement(audio: HTMLAudioElement): void {
  element = audio;
  // Safari lets an element sound by itself only once a press has loaded it. A tap on plain text is no click there, and the
  // end of a swipe is no press, so each of them tries until an alarm has sounded.
  const allowSound = () => element?.paused && !element.played.length && element.load();
  for (const press of ['click', 'touchend', 'keydown']) window.addEventListener(press, allowSound, { capture: true });
}

/** Rings until `stopAll`. An alarm that rings already ends. */
export function play(kind: AlarmKind, delayMs = 0): void {
  stopAll();
  const current = generation;
  if (delayMs > 0) timer = setTimeout(() => void startSound(kind, current), delayMs);
  else void startSound(kind, current);
}

async function startSound(kind: AlarmKind, current: number): Promise<void> {
  for (const sound of sounds[kind]) {
    if (!element || current !== generation) break;
    element.src = sound;
    element.loop = true;
    element.volume = 1;
    if (await tryToPlay(element)) return watchOver(current);
  }
  vibrate(current);
}

async function tryToPlay(audio: HTMLAudioElement): Promise<boolean> {
  try {
    await audio.play();
    return true;
  } catch (error) {
    // The browser allows no sound before somebody touches the page, or the file can't be loaded.
    console.warn(source, `${audio.src} can't be played:`, error);
    return false;
  }
}

/** Another sound or the system may pause the alarm. */
function watchOver(current: number): void {
  if (current !== generation) return;
  timer = setTimeout(async () => {
    if (element?.paused && !element.ended && !(await tryToPlay(element)) && current === generation) {
      console.warn(source, 'Audio interrupted and resume failed — switching to vibration');
      return vibrate(current);
    }
    watchOver(current);
  }, period);
}

/** Where nobody has touched the page yet, browsers refuse this, too, and say so in their console. */
function setVibration(pattern: number | number[]): void {
  if (navigator.userActivation?.hasBeenActive !== false) navigator.vibrate?.(pattern);
}

function vibrate(current: number): void {
  if (current !== generation) return;
  setVibration(vibration);
  timer = setTimeout(() => vibrate(current), period);
}

export function stopAll(): void {
  generation++;
  clearTimeout(timer);
  setVibration(0);
  if (!element) return;
  element.pause();
  element.currentTime = 0;
}

export function release(): void {
  stopAll();
  element = undefined;
}
