const file = '/sounds/alarm-notification.mp3';

let context: AudioContext | undefined;
let sound: AudioBuffer | undefined;

/** Browsers allow sound only after the page has been touched, so that is when it is made ready. */
async function prepare(): Promise<void> {
  try {
    context = new AudioContext();
    const response = await fetch(file);
    sound = await context.decodeAudioData(await response.arrayBuffer());
  } catch (error) {
    console.warn('[_root_/stores/notificationSound] Not ready, the file itself will be played:', error);
  }
}

if (typeof window !== 'undefined') window.addEventListener('click', () => void prepare(), { once: true });

/** The short sound of a message. */
export function playNotificationSound(): void {
  if (context && sound) {
    void context.resume(); // The system may have suspended it meanwhile.
    const player = context.createBufferSource();
    player.buffer = sound;
    player.connect(context.destination);
    player.start();
  } else {
    new Audio(file).play().catch((error) => console.warn('The notification sound was refused:', error));
  }
}
