import { initializeMultiConfigStore } from '#lib/multi/stores/language.ts';
import { inStartTime, logBootStep } from '#lib/multi/utils/boot.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { initializeActivationStore } from './activation.ts';
import { initializeBrowserStore } from './browser.ts';
import { initializeModelStore } from './model.ts';
import { synchronizeNativeTheme } from './nativeTheme.ts';
import { initializePermissionStore } from './permission.ts';
import { initializeVisitorStore } from './visitor.ts';

const clientError = errorReporter('src/lib/app-template/stores/index');

/** Runs the steps of a start. Each reports its own failure; what escapes one ends the rest, never the start. */
async function run(functionName: string, command: string, closingLine: string, steps: () => Promise<void>) {
  const startedAt = performance.now();
  try {
    await steps();
  } catch (error) {
    clientError(error, functionName, command);
  } finally {
    logBootStep(`${closingLine} ${Math.round(performance.now() - startedAt)}ms`);
  }
}

async function askDevice(): Promise<void> {
  await initializeModelStore();
  await synchronizeNativeTheme();
  await initializePermissionStore();
}

/** Everything about the device that the first screen needs. May run again: ids stay, states are read afresh. */
export function initializeSharedNativeStores(): Promise<void> {
  const closingLine = 'Native stores initialized in';
  return run('initializeSharedNativeStores', 'INITIALIZE_SHARED_NATIVE_STORES', closingLine, async () => {
    logBootStep('Loading native integrations');
    await inStartTime(askDevice()); // The texts don't depend on its answers.
  });
}

/** The start of all shared stores, the same on every device. */
export function initializeSharedStores(): Promise<void> {
  return run('initializeSharedStores', 'INITIALIZE_SHARED_STORES', 'App initialized in', async () => {
    logBootStep('Loading shared resources');
    if (isNative) await initializeSharedNativeStores();
    logBootStep('Initializing configuration');
    await initializeMultiConfigStore();
    logBootStep('Identifying visitor session');
    await inStartTime(initializeVisitorStore());
    logBootStep('Preparing browser interface');
    initializeBrowserStore();
    logBootStep('Verifying activation status');
    void initializeActivationStore();
  });
}
