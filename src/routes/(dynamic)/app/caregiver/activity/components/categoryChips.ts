import type { ActivityCategory } from '#stores/records/types.ts';

export const categoryChips: { label: string; category: ActivityCategory | null; emoji: string; iconClass: string }[] = [
  { label: 'All', category: null, emoji: '', iconClass: 'icon-squares-four-duotone' },
  { label: 'Alerts', category: 'alerts', emoji: '⚠️', iconClass: 'icon-warning-duotone' },
  { label: 'Meds', category: 'meds', emoji: '💊', iconClass: 'icon-pill-duotone' },
  { label: 'Vitals', category: 'vitals', emoji: '❤️', iconClass: 'icon-heartbeat-duotone' },
  { label: 'System', category: 'system', emoji: '📺', iconClass: 'icon-television-simple-duotone' }
];
