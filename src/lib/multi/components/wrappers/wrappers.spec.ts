/*
 * Mounts two wrapper components, with navigation, page state and HTTP calls mocked, and checks how
 * they answer browser events. Failures must wait for a visible page before they are posted, and
 * the navigation and network stores must follow what happened.
 */
import { flushSync, mount, unmount } from 'svelte';
import { get } from 'svelte/store';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { beforeNavigate } from '$app/navigation';
import { isNavigating, isOnLine } from '../../stores/config.ts';
import { errorReporter } from '../../utils/clientError.ts';
import { http } from '../../utils/http.ts';
import { sendActionError } from '../../utils/sendAction.ts';
import WrapperActionErrorSender from './WrapperActionErrorSender.svelte';
import WrapperMultiRoot from './WrapperMultiRoot.svelte';

vi.mock('$app/navigation', () => ({ beforeNavigate: vi.fn() }));
vi.mock('$app/state', () => ({ page: { url: new URL('http://localhost/') } }));
vi.mock('../../utils/http.ts', () => ({ http: vi.fn() }));

afterEach(() => vi.useRealTimers());

function start(mounted: object): void {
  // Runs the pending effects now, so that the component listens before the test sends its first
  // event.
  flushSync();
  onTestFinished(() => unmount(mounted));
}

function show(state: DocumentVisibilityState): Promise<unknown> {
  // An own property hides the read-only one of the document; it is configurable so that the next
  // call can define it again. The wait after the event needs fake timers.
  Object.defineProperty(document, 'visibilityState', { value: state, configurable: true });
  document.dispatchEvent(new Event('visibilitychange'));
  return vi.advanceTimersByTimeAsync(1000);
}

test.for([
  { group: 'ERROR_SYSTEM_ERRORS', props: {} },
  { group: 'SYSTEM_ERRORS', props: { send: sendActionError } }
])('a failure is reported once as $group, and only while the page is visible', async ({ group, props }) => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  // Both cases share this mock, so the calls of the first would count in the second.
  vi.mocked(http).mockClear();
  const posted = () => vi.mocked(http).mock.calls.map(([, , body]) => body as Record<string, string>);
  start(mount(WrapperActionErrorSender, { target: document.body, props }));

  await show('hidden');
  // The group name serves as the error itself. Three equal failures must end in a single post.
  for (const _ of [1, 2, 3]) errorReporter('spec')(group, 'fail', 'FAIL', { params: { password: 'secret' } });
  await show('hidden');
  expect(posted()).toEqual([]);

  await show('visible');
  expect(posted()).toMatchObject([{ group, command: 'FAIL' }]);
  expect(JSON.parse(posted()[0]!.description!).error.params).toEqual({ password: '[hidden]' });
});

test('knows that there is no network, and that leaving was called off', async () => {
  start(mount(WrapperMultiRoot, { target: document.body }));
  const [handleLeaving] = vi.mocked(beforeNavigate).mock.lastCall!;
  // A navigation that is called off rejects `complete`. The rejection is handled asynchronously,
  // hence the polling below.
  handleLeaving({ willUnload: false, complete: Promise.reject(new Error('navigation cancelled')) } as never);
  expect(get(isNavigating)).toBe(true);
  await expect.poll(() => get(isNavigating)).toBe(false);

  expect(get(isOnLine)).toBe(true);
  window.dispatchEvent(new Event('offline'));
  expect(get(isOnLine)).toBe(false);
});
