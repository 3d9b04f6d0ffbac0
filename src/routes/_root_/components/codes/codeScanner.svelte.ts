import type QrScanner from 'qr-scanner';
import { toast } from 'svelte-sonner';
import { linkCodeMask } from './linkCode.ts';

interface Options {
  /** A code was read, and the scan has ended. */
  oncode: (code: string) => void;
  /** The user has been told; this is for a page that also reports it. */
  onfailure?: (what: 'camera' | 'torch', error: unknown) => void;
}

/** The whole picture is searched, since a sheet may cover its middle; a large one is made smaller first. */
function wholePicture({ videoWidth: width, videoHeight: height }: HTMLVideoElement): QrScanner.ScanRegion {
  const scale = Math.min(1, 800 / Math.max(width, height));
  return { width, height, downScaledWidth: Math.round(width * scale), downScaledHeight: Math.round(height * scale) };
}

/** A scan and its camera. The camera runs only while a `CameraView` shows it, so leaving the page releases it. */
export class CodeScanner {
  status = $state<'idle' | 'starting' | 'ready' | 'failed'>('idle');
  facing = $state<QrScanner.FacingMode>('environment');
  isTorchOn = $state(false);
  readonly isScanning = $derived(this.status !== 'idle');

  #options: Options;
  #camera: QrScanner | undefined;

  constructor(options: Options) {
    this.#options = options;
  }

  start = (): void => {
    if (!this.isScanning) this.status = 'starting';
  };

  stop = (): void => {
    this.status = 'idle';
  };

  toggle = (): void => (this.isScanning ? this.stop() : this.start());

  switchCamera = (): void => {
    this.facing = this.facing === 'user' ? 'environment' : 'user';
    if (this.isScanning) this.status = 'starting';
  };

  toggleTorch = async (): Promise<void> => {
    const camera = this.#camera;
    if (!camera) return;
    try {
      await camera.toggleFlash();
    } catch (error) {
      toast.error('Flashlight is not supported on this device.');
      this.#options.onfailure?.('torch', error);
    }
    this.isTorchOn = camera.isFlashOn();
  };

  /** Films into the element until it goes. */
  film = (video: HTMLVideoElement): (() => void) => {
    const preferredCamera = this.facing;
    let camera: QrScanner | undefined;
    let isOver = false;

    const handleText = ({ data }: QrScanner.ScanResult) => {
      if (isOver || !data) return;
      this.stop();
      this.#options.oncode(data.slice(0, linkCodeMask.length));
    };

    const open = async () => {
      const { default: Scanner } = await import('qr-scanner');
      const hasCamera = await Scanner.hasCamera();
      if (isOver) return;
      // Many computers have none, and nothing is wrong.
      if (!hasCamera) return void (this.status = 'failed');
      camera = new Scanner(video, handleText, {
        preferredCamera,
        maxScansPerSecond: 15,
        calculateScanRegion: wholePicture,
        onDecodeError: () => {} // Most frames hold no code.
      });
      await camera.start();
      if (isOver) return;
      this.#camera = camera;
      this.status = 'ready';
    };

    open().catch((error) => {
      if (isOver) return;
      this.status = 'failed';
      this.#options.onfailure?.('camera', error);
    });

    return () => {
      isOver = true;
      // At once: a phone opens its other camera only when this one is free.
      void camera?.pause(true);
      camera?.destroy();
      this.#camera = undefined;
      this.isTorchOn = false;
    };
  };
}
