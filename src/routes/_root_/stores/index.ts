import { initializeSharedNativeStores, initializeSharedStores } from '#lib/app-template/stores/index.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { initializeSocialLogin } from './account/signInAndOut.ts';

const clientError = errorReporter('_root_/stores/index');

/** The first step of the app's start. Each part reports its own failure, and the start goes on. */
export async function initializeStores(): Promise<void> {
  try {
    if (isNative) await initializeSharedNativeStores();
    await initializeSharedStores();
    await initializeSocialLogin();
  } catch (error) {
    clientError(error, 'initializeStores');
  }
}
