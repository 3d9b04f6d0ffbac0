import { DeviceLock } from '#lib/app-template/plugins/deviceLock.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';

const clientError = errorReporter('_root_/components/wrappers/WrapperAppLock');

const longestAbsence = timeUnits.MINUTE;

/** When the device's own check is owed, for people who have App Lock on: at the start and after a minute away. */
class AppLock {
  isOwed = $state(true);
  isAsking = $state(false);
  /** When the app went to the background, while it is there. */
  leftAt = $state<number>();
  /** Whether the lock covers the app right now. */
  isShown = false;

  handleVisibility = (): void => {
    // The system's PIN screen hides the app too.
    if (document.hidden) return void (this.leftAt ??= this.isAsking ? undefined : Date.now());
    const absence = Date.now() - (this.leftAt ?? Date.now());
    // A clock that was turned back proves nothing.
    if (absence >= longestAbsence || absence < 0) this.isOwed = true;
    this.leftAt = undefined;
  };

  /** A caregiver can switch the lock on from afar, so a device that can't check anybody lets everybody in. */
  ask = async (): Promise<void> => {
    if (this.isAsking) return;
    this.isAsking = true;
    try {
      const { isSecure } = await DeviceLock.isSecure();
      if (!isSecure || (await DeviceLock.authenticate({ title: 'Unlock Tovira' })).isPassed) this.isOwed = false;
    } catch (error) {
      if ((error as { code?: string }).code === 'UNIMPLEMENTED') this.isOwed = false;
      else clientError(error, 'ask', 'UNLOCK_APP');
    } finally {
      this.isAsking = false;
    }
  };
}

export const appLock = new AppLock();
