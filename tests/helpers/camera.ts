import type { Page } from '@playwright/test';
import { encode } from 'uqr';

type CameraWindow = Window & { filmedTracks?: MediaStreamTrack[] };

/** Runs in the page: a camera that sees these squares on white, or with null none at all. */
function installCamera(squares: boolean[][] | null): void {
  if (!navigator.mediaDevices) return; // The blank page that a tab starts with.
  const tracks = ((window as CameraWindow).filmedTracks ??= []);
  navigator.mediaDevices.enumerateDevices = async () => (squares ? [{ kind: 'videoinput' } as MediaDeviceInfo] : []);
  navigator.mediaDevices.getUserMedia = async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 });
    const context = canvas.getContext('2d')!;
    const stream = canvas.captureStream();
    const track = stream.getVideoTracks()[0]!;
    tracks.push(track);
    // A canvas sends a frame only when it is drawn on.
    const timer = setInterval(() => {
      if (track.readyState === 'ended') return clearInterval(timer);
      context.fillStyle = '#ddd';
      context.fillRect(0, 0, 640, 480);
      context.fillStyle = 'black';
      squares?.forEach((row, y) =>
        row.forEach((isDark, x) => isDark && context.fillRect(200 + 8 * x, 80 + 8 * y, 8, 8))
      );
    }, 100);
    return stream;
  };
}

async function giveCamera(page: Page, squares: boolean[][] | null): Promise<void> {
  await page.addInitScript(installCamera, squares);
  await page.evaluate(installCamera, squares);
}

/** From its next start on, the page's camera sees the QR code of this text; without one, a bare wall. */
export const filmCode = (page: Page, text?: string) => giveCamera(page, text ? encode(text, { ecc: 'M' }).data : []);

export const removeCamera = (page: Page) => giveCamera(page, null);

/** How many cameras the page has not given back. */
export const runningCameras = (page: Page) =>
  page.evaluate(() => (window as CameraWindow).filmedTracks?.filter(({ readyState }) => readyState === 'live').length);
