import { expect, test } from 'vitest';
import { activeSeniorLink, activeSeniorProfile, activeSeniorProfileId } from './declarations.ts';
import { nameSubject } from './nameSubject.ts';
import type { Profile, ProfileLink } from './types.ts';

const texts = [
  ['Your day is clear'],
  ['You do not have any pills, and all you need is on your TV'],
  ['Receive notifications.', 'Let alarms ring in your browser.']
] as const;

test.each([
  [null, 'Margaret', '', texts.map(([own]) => own)],
  [
    'margaret',
    'Margaret',
    '',
    [
      "Margaret's day is clear",
      "Margaret does not have any pills, and all Margaret needs is on Margaret's TV",
      "Let alarms ring in Margaret's browser."
    ]
  ],
  // What the caregiver calls her, without signs that would turn the sentence round.
  ['margaret', 'Margaret', '\u202Emy $& mum', ["My $& mum's day is clear"]],
  [
    'margaret',
    'Margaret',
    'My wife',
    ["My wife's day is clear", "My wife does not have any pills, and all my wife needs is on my wife's TV"]
  ],
  // Nothing has come yet, or she has no name.
  ['margaret', undefined, undefined, ["The senior's day is clear"]],
  ['margaret', '', '', ["The senior's day is clear"]]
])('in the profile of %s, nickname %j, called %j: %j', (id, nickname, seniorTitle, expected) => {
  activeSeniorProfileId.set(id);
  activeSeniorProfile.set(nickname === undefined ? null : ({ id, nickname } as Profile));
  activeSeniorLink.set(seniorTitle === undefined ? null : ({ seniorTitle } as ProfileLink));
  expect(texts.slice(0, expected.length).map(([own, toManager]) => nameSubject(own, toManager))).toEqual(expected);
});
