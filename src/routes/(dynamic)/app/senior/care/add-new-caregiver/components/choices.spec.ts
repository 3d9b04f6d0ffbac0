import { expect, test } from 'vitest';
import { defaultCustomPermissions as none } from '#stores/records/defaults.ts';
import { readChoices, withProposedLevel } from './choices.ts';

test.each([
  ['', '', '', none],
  ['relationship=son', 'son', 'full-account-manager', none],
  ['relationship=son&accessLevel=family-monitor', 'son', 'family-monitor', none],
  ['relationship=doctor', 'doctor', '', none],
  ['relationship=../x&accessLevel=owner&customPermissions={', '', '', none],
  ['customPermissions=[true]', '', '', none],
  [
    'accessLevel=custom&customPermissions={"manageSchedules":true,"fullProfileManagement":"yes","more":true}',
    '',
    'custom',
    { ...none, manageSchedules: true }
  ]
])('the address "%s" gives only known choices', (query, relationship, accessLevelCode, customPermissions) => {
  const choices = withProposedLevel(readChoices(new URLSearchParams(query)));
  expect(choices).toEqual({ relationship, accessLevelCode, customPermissions });
});
