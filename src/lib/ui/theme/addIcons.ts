import { toShape } from './toShape.ts';

/** The SVG paths of an icon's line and, where it has two inks, of its tint. */
export type Drawing = [line: string, tint?: string];

/** With the prefix, which all browsers know and the older ones need. */
function mask(path: string): string {
  const picture = `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 256 256'><path d='${path}'/></svg>`;
  return `-webkit-mask:url("data:image/svg+xml,${picture}") center/contain no-repeat`;
}

/** It takes the place of the mask that a drawn page has brought along. */
const clip = (path: string) => `-webkit-mask:none;clip-path:${toShape(path)}`;

/** For every mask a browser sets up a document of its own: those of one screen cost a phone a fifth of a second. */
const cutOut = globalThis.CSS?.supports('clip-path', toShape('M0,0H1V1Z')) ? clip : mask;

function toRule([className, [line, tint]]: [string, Drawing]): string {
  const icon = `.${className.replace('dark:', 'dark .dark\\:')}`;
  if (!tint) return `${icon}{${cutOut(line)}}`;
  // Two inks: the line in the colour of the text, a tint laid slightly beside it.
  const layer = 'content:"";grid-area:1/1';
  const tintInk = 'background:var(--icon-tint,var(--art-a));opacity:var(--icon-tint-strength,.9);translate:4.7% 3.9%';
  return (
    `${icon}::before{${layer};${tintInk};${cutOut(tint)}}` +
    `${icon}::after{${layer};background:currentColor;${cutOut(line)}}`
  );
}

/** As one block, which a style sheet takes in one step. */
export const toRules = (drawings: [className: string, Drawing][]) => `@media all{${drawings.map(toRule).join('')}}`;

const added = new Set<string>();
let sheet: CSSStyleSheet | undefined;

/**
 * Hands the page drawings, by the class that shows each. The build adds a call to every module that names an icon
 * (tools/icons.ts), so that a page carries only its own.
 */
export function addIcons(drawings: Record<string, Drawing>): void {
  const fresh = Object.entries(drawings).filter(([className]) => !added.has(className));
  if (!fresh.length) return;
  for (const [className] of fresh) added.add(className);
  sheet ??= document.head.appendChild(document.createElement('style')).sheet!;
  sheet.insertRule(toRules(fresh));
}
