import { expect, test } from 'vitest';
import { inputIcons, mergeInputs } from './inputSources.ts';

test('an input keeps its place and the name it was given, also while it is gone', () => {
  const [hdmi, av] = [
    { id: 'hdmi', label: 'HDMI 1', type: 1007 },
    { id: 'av', label: 'AV', type: 1001 }
  ];
  const named = mergeInputs([], [hdmi]).map((source) => ({ ...source, label: 'Satellite' }));
  const withoutIt = mergeInputs(named, [av]);
  expect(withoutIt).toMatchObject([
    { label: 'Satellite', icon: inputIcons.HDMI, isAvailable: false },
    { label: 'AV', icon: inputIcons.AV, isAvailable: true }
  ]);
  expect(mergeInputs(withoutIt, [av, hdmi])).toMatchObject([{ label: 'Satellite', isAvailable: true }, { id: 'av' }]);
});
