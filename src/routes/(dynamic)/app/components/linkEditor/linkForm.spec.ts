import { expect, test } from 'vitest';
import { toPermissions } from '../access/permissions.ts';
import { toLinkEdit, type LinkValues } from './linkForm.ts';

const page = { side: 'senior', view: 'caregiver' } as const;
const loaded: LinkValues = {
  title: 'Anna',
  notes: '',
  isActive: true,
  access: { level: 'family-monitor', permissions: toPermissions({}) }
};
const raised: LinkValues = {
  ...loaded,
  isActive: false,
  access: { level: 'custom', permissions: toPermissions({ fullProfileManagement: true }) }
};

test.each([
  ['leaves alone what was not touched', loaded, [loaded], [undefined, undefined, undefined]],
  ['writes what was changed', raised, [loaded], [false, 'custom', { fullProfileManagement: true }]],
  [
    'undoes a save that may have arrived',
    loaded,
    [loaded, raised],
    [true, 'family-monitor', { fullProfileManagement: false }]
  ]
])('of the rights, an edit %s', (_, values, earlier, expected) => {
  const { isActive, accessLevelCode, permissions } = toLinkEdit(page, values, earlier);
  expect([isActive, accessLevelCode, permissions]).toEqual(expected);
});
