import 'fake-indexeddb/auto';

// What SvelteKit's page would set.
Object.assign(globalThis, { __sveltekit_dev: { env: {} } });
