import { expect, test } from 'vitest';
import { backDestinationOf, routeFlags } from './routes.ts';

test.each([
  ['/members/', '/', '/'],
  ['/members/login/password-recovery/new-password/?token=1', '/members/login/', '/members/login/'],
  ['/app/settings/appearance/', '/app/settings/', '/app/dashboard/'],
  [
    '/app/settings/connected-devices/edit-device/',
    '/app/settings/connected-devices/',
    '/app/settings/connected-devices/'
  ],
  ['/app/senior/routine/edit/medication/history/?routineId=1', '/app/senior/routine/', '/app/senior/routine/'],
  ['/app/senior/vitals/weight/more-stats/', '/app/senior/vitals/weight/', '/app/senior/vitals/weight/'],
  ['/app/senior/vitals/weight/', '/app/senior/vitals/', '/app/senior/vitals/'],
  ['/app/senior/vitals/', '/app/dashboard/', '/app/dashboard/'],
  [
    '/app/senior/care/add-new-caregiver/connect/?accessLevel=custom&relationship=a%26b&customPermissions=',
    '/app/senior/care/add-new-caregiver/select-permission/?relationship=a%26b&accessLevel=custom',
    '/app/senior/care/add-new-caregiver/select-permission/?relationship=a%26b&accessLevel=custom'
  ]
])('back from %s', (address, onPhone, onWide) => {
  const url = new URL(address, 'http://localhost');
  expect([backDestinationOf(url, false), backDestinationOf(url, true)]).toEqual([onPhone, onWide]);
});

test.each([
  [
    '/app/senior/routine/edit/medication/history/',
    '/(dynamic)/app/x',
    ['isAppRoute', 'isEditMedicationPage', 'isMobileShowBackButton', 'isRoutineFormPage', 'isSimpleBackWithPageTitle']
  ],
  ['/app/nowhere/', null, []],
  [
    '/members/register/phone/',
    '/(dynamic)/members/register/phone',
    ['isAuthPage', 'isMembersRoute', 'isMobileShowBackButton']
  ]
])('the flags of %s', (path, routeId, expected) => {
  const flags = routeFlags(path, routeId);
  expect(
    Object.keys(flags)
      .filter((name) => flags[name as keyof typeof flags])
      .sort()
  ).toEqual(expected);
});
