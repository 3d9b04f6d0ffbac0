// Whether a screen can be used with large letters, and by everybody:
//
//   await page.goto('/app/settings/');
//   await expect(page.getByText('Hello, Anna')).toBeVisible();
//   await expectAtEase(page);
import AxeBuilder from '@axe-core/playwright';
import { type CDPSession, expect, type Page } from '@playwright/test';

/** Windows, and the browser's text size in them, at which every screen must hold. */
export const largeLetters = {
  phone: { width: 390, height: 844, percent: 200 },
  smallPhone: { width: 320, height: 640, percent: 125 },
  wide: { width: 1280, height: 800, percent: 200 }
};

const sessions = new WeakMap<Page, CDPSession>();

/** The browser's own setting, which media queries follow too. It lasts through navigations. */
export async function setTextSize(page: Page, percent: number): Promise<void> {
  const session = sessions.get(page) ?? (await page.context().newCDPSession(page));
  sessions.set(page, session);
  await session.send('Page.setFontSizes', { fontSizes: { standard: (16 * percent) / 100 } });
}

/** Runs in the page. With a dialog open it looks at the newest one only. */
function findMisfits(): string[] {
  const root = [...document.querySelectorAll('[role="dialog"], [role="alertdialog"]')].at(-1) ?? document.body;
  const controls = 'button, a[href], input, textarea, select, [role="menuitem"], [role="option"]';
  const misfits = new Set<string>();
  const note = (element: Element, fault: string) => {
    const name = element.getAttribute('aria-label') ?? element.textContent.replace(/\s+/g, ' ').trim().slice(0, 40);
    misfits.add(`<${element.localName}> "${name}" ${fault}`);
  };
  const isSeen = (element: Element) =>
    element.checkVisibility({ visibilityProperty: true, opacityProperty: true }) &&
    !element.closest('.sr-only, #svelte-announcer, [aria-hidden="true"], [inert]');
  const sticksOut = (inner: DOMRect, outer: DOMRect) => inner.left < outer.left - 1 || inner.right > outer.right + 1;

  function isCutOff(box: DOMRect, parent: Element | null): boolean {
    if (parent?.closest('[data-scrolls-sideways]')) return false;
    let canScrollTo = false;
    for (; parent; parent = parent.parentElement) {
      const { overflowX, overflowY, position, textOverflow } = getComputedStyle(parent);
      const frame = parent.getBoundingClientRect();
      if (textOverflow === 'ellipsis' && !parent.closest(controls)) return false; // Shortened on purpose.
      if (overflowX !== 'visible' && sticksOut(box, frame)) return true;
      canScrollTo ||= overflowY === 'auto' || overflowY === 'scroll';
      const slack = box.height / 4; // The box of a line is higher than its letters.
      const isBeyond = box.top < frame.top - slack || box.bottom > frame.bottom + slack;
      if (!canScrollTo && overflowY !== 'visible' && isBeyond) return true;
      if (position === 'fixed') break;
    }
    return sticksOut(box, new DOMRect(0, 0, innerWidth, innerHeight));
  }

  if (document.documentElement.scrollWidth > innerWidth) misfits.add('The window scrolls sideways');
  for (const element of [root, ...root.querySelectorAll('*')].filter(isSeen)) {
    const canScroll = /auto|scroll/.test(getComputedStyle(element).overflowX);
    if (canScroll && element.scrollWidth > element.clientWidth + 1 && !element.matches('[data-scrolls-sideways]')) {
      note(element, 'scrolls sideways');
    }
    if (element.matches(controls) && isCutOff(element.getBoundingClientRect(), element.parentElement)) {
      note(element, 'is cut off');
    }
    const control = element.closest(controls)?.getBoundingClientRect();
    for (const text of [...element.childNodes].filter((node) => node instanceof Text)) {
      for (const { 0: word, index } of text.data.matchAll(/[\p{L}\d:]+/gu)) {
        const range = new Range();
        range.setStart(text, index);
        range.setEnd(text, index + word.length);
        const box = range.getBoundingClientRect();
        const middle = box.top + box.height / 2;
        if (!box.width) continue;
        if (isCutOff(box, element)) note(element, 'has words that are cut off');
        else if (control && (sticksOut(box, control) || middle < control.top || middle > control.bottom)) {
          note(element, 'has words outside its control');
        }
        // A long word may have no choice; a short one that breaks stands in too narrow a column.
        if (word.length <= 10 && range.getClientRects().length > 1) note(element, `breaks inside "${word}"`);
      }
    }
  }
  return [...misfits];
}

/**
 * Nothing scrolls sideways, and no control or word is cut off. A strip that is meant to be swiped says so with
 * `data-scrolls-sideways`.
 */
export async function expectToFit(page: Page, message?: string): Promise<void> {
  await expect.poll(() => page.evaluate(findMisfits), { message }).toEqual([]);
}

/** The automated accessibility check, of the page or of the part that `selector` names. */
export async function expectAccessible(page: Page, selector?: string): Promise<void> {
  // The quick way: no page has frames, and nobody reads what passed.
  const axe = new AxeBuilder({ page }).setLegacyMode().options({ resultTypes: ['violations'] });
  if (selector) axe.include(selector);
  const findViolations = async () =>
    (await axe.analyze()).violations.map(({ help, nodes }) => ({ help, elements: nodes.map(({ html }) => html) }));
  // What is still fading in has too little contrast.
  await expect.poll(findViolations).toEqual([]);
}

/**
 * What the page shows now is accessible and fits with large letters: on both phones or, if its window is wide, on the
 * wide one. Window and text are as before afterwards.
 */
export async function expectAtEase(page: Page): Promise<void> {
  const dialog = '[role="dialog"], [role="alertdialog"]';
  await expectAccessible(page, (await page.locator(dialog).count()) ? dialog : undefined);
  const before = page.viewportSize()!;
  const { phone, smallPhone, wide } = largeLetters;
  for (const { percent, ...size } of before.width < 1024 ? [phone, smallPhone] : [wide]) {
    await page.setViewportSize(size);
    await setTextSize(page, percent);
    await expect(page.locator('html')).toHaveCSS('--letters', String(percent / 100));
    await expectToFit(page, `at ${percent} % on ${size.width} px`);
  }
  await setTextSize(page, 100);
  await page.setViewportSize(before);
}
