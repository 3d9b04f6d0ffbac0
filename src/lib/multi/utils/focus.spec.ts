import { afterEach, expect, test, vi } from 'vitest';
import { focusContainerElement, focusElement, focusTrap } from './focus.ts';

afterEach(() => vi.useRealTimers());

const focused = () => document.activeElement?.textContent;
function press(key: string, shiftKey = false) {
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, shiftKey, bubbles: true }));
  return focused();
}

function openTrap(parent: Element, buttons: string) {
  const trap = parent.appendChild(document.createElement('div'));
  trap.innerHTML = buttons;
  const release = focusTrap(trap)!;
  return { trap, close: () => (release(), trap.remove()) };
}

test('the focus waits for its target and goes round inside the newest trap', () => {
  vi.useFakeTimers();
  focusElement({ focusId: 'second' });
  vi.advanceTimersByTime(600);
  const buttons = '<button>First</button><button data-focus-id="second">Second</button><button>Third</button>';
  const dialog = openTrap(document.body, buttons);
  vi.advanceTimersByTime(400);
  expect(focused()).toBe('Second');
  const round = [press('ArrowDown'), press('ArrowDown'), press('Tab', true), press('Home'), press('End')];
  expect(round).toEqual(['Third', 'First', 'Third', 'First', 'Third']);

  const popover = openTrap(dialog.trap, '<button disabled>Not now</button><button>Close</button>');
  popover.trap.dataset.containerFocusId = 'popover';
  focusContainerElement({ containerFocusId: 'popover' });
  vi.advanceTimersByTime(200);
  expect([focused(), press('Tab')]).toEqual(['Close', 'Close']);
  popover.close();
  expect(press('Tab')).toBe('First');
  dialog.close();
});
