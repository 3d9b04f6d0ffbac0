import { expect, test } from 'vitest';
import { completeMilestones, findMilestones } from './analytics.ts';
import type { MilestoneCode, Profile } from '../records/types.ts';

test.each<[MilestoneCode[], number, string]>([
  [['REG', 'ONB', 'ROUT'], 30, 'Beginner'],
  [['REG', 'ONB', 'ROUT', 'AV'], 40, 'Active'],
  [['REG', 'ONB', 'ROUT', 'AV', 'AN', 'RC'], 60, 'Active'],
  [['REG', 'ONB', 'ROUT', 'AV', 'AN', 'RC', 'PP'], 70, 'Champion']
])('%s give %d points', (codes, score, statusLevel) => {
  const [first, ...others] = codes;
  const before = completeMilestones(undefined, [first!])!;
  expect(completeMilestones(before, others)).toMatchObject({ score, statusLevel });
});

test('a step taken twice changes nothing', () => {
  expect(completeMilestones(completeMilestones(undefined, ['AV'])!, ['AV'])).toBeNull();
});

const createdAt = { seconds: 1000, nanoseconds: 0 };
test.each<[string, Partial<Profile>, MilestoneCode[]]>([
  ['nothing but an account', {}, ['REG']],
  ['two health facts', { birthday: createdAt, bloodType: 'A' }, ['REG', 'PP']],
  ['figures are no health facts', { weight: 70, height: 170 }, ['REG']],
  [
    'a role, and half an hour later',
    { isSenior: true, createdAt, pulseAt: { ...createdAt, seconds: 2800 } },
    ['REG', 'ONB']
  ],
  ['links and devices', { totalLinks: 1, totalDevices: 1 }, ['REG', 'TV_SYNC', 'FAM']]
])('%s', (_case, profile, codes) => {
  expect(findMilestones(profile)).toEqual(codes);
});
