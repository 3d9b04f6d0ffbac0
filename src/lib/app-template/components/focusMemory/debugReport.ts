import { copyToClipboard } from '../../utils/clipboard.ts';
import type { FocusMemory } from './focusMemory.svelte.ts';

export function describeFocus() {
  const element = document.activeElement as HTMLElement | null;
  const focusId = element?.dataset.focusId;
  return {
    name: `${element?.tagName ?? 'none'}${focusId ? ` [${focusId}]` : ''}`,
    container: element?.closest<HTMLElement>('[data-scroll-container]')?.dataset.scrollContainer ?? 'none',
    willSave: (element?.hasAttribute('data-nav-trigger') && focusId) || 'none'
  };
}

export async function copyFocusDebugInfo(memory: FocusMemory): Promise<void> {
  const { currentPath, saved, lines } = memory.describe();
  const { name, container } = describeFocus();
  const stored = saved
    ? [
        'Stored State:',
        `  Origin: ${saved.originPath}`,
        `  Dest: ${saved.destinationPath ?? 'pending'}`,
        `  Focus ID: ${saved.state.focusId}`
      ]
    : ['Stored State: none'];
  const report = [
    'Focus & Scroll Persistence Debug Info',
    '='.repeat(38),
    `Current Path: ${currentPath}`,
    'Storage Mode: Origin <-> Destination Strict',
    ...stored,
    `Active Focus: ${name}`,
    `Scroll Container: ${container}`,
    '',
    'Recent Logs:',
    ...lines
  ];
  await copyToClipboard(report.join('\n').trim());
}
