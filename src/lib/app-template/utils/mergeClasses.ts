import { clsx, type ClassValue } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

/** The names that our theme adds to Tailwind's own; without them "text-title-md" would pass for a colour. */
const merge = extendTailwindMerge<'layer'>({
  override: { conflictingClassGroups: { 'font-size': [] } },
  extend: {
    theme: {
      text: ['title-bar', 'title-sm', 'title-md', 'title-lg', 'title-xl', 'clock-sm', 'clock-md', 'clock-lg'].concat(
        ['control-xs', 'control-sm', 'control-md', 'control-lg'] // Labels of buttons don't grow with the reading size.
      ),
      radius: ['chip', 'badge', 'tab', 'button', 'field', 'row', 'steps', 'card', 'dialog', 'sheet', 'frame'].concat([
        'pill',
        'window',
        'blot'
      ]),
      shadow: ['1', '2', '3'],
      leading: ['open'],
      spacing: ['gutter', 'touch', 'answer']
    },
    classGroups: { layer: [{ z: ['ripple', 'header', 'nav', 'dialog', 'popover', 'toast', 'alert', 'offline'] }] },
    conflictingClassGroups: { layer: ['z'], z: ['layer'] }
  }
});

/** Joins class names; of two utilities for the same property the later one wins. */
export function mergeClasses(...classes: ClassValue[]): string {
  return merge(clsx(classes));
}
