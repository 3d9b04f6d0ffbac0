export const DELAY_OPTIONS = [
  { label: 'Immediately', value: '0s' },
  { label: '10 Seconds', value: '10s' },
  { label: '30 Seconds', value: '30s' },
  { label: '1 Minute', value: '1m' },
  ...[2, 3, 4, 5, 10, 20, 30].map((minutes) => ({ label: `${minutes} Minutes`, value: `${minutes}m` }))
];

export const AUDIO_DELAY_OPTIONS = [{ label: 'No Sounds', value: '-1' }, ...DELAY_OPTIONS];
