import { routineIcon } from '#routines/routineKinds.ts';
import type { ActivityEvent } from '#stores/records/types.ts';
import { findVitalKind, vitalKinds } from '#stores/vitals/vitalKinds.ts';
import type { Tone } from '../../components/tones.ts';
import {
  answerWord,
  fact,
  isNoteAnswer,
  isNoteOutcome,
  isToSenior,
  isVitalEvent,
  lookUp,
  vitalKindOf,
  vitalName
} from './eventFacts.ts';

const verbs = {
  medication_taken: 'Took',
  medication_skipped: 'Skipped',
  medication_snoozed: 'Snoozed',
  medication_missed: 'Missed',
  checkin_confirmed: 'Confirmed',
  checkin_skipped: 'Skipped',
  checkin_snoozed: 'Snoozed',
  checkin_missed: 'Missed',
  routine_completed: 'Completed',
  routine_skipped: 'Skipped',
  routine_snoozed: 'Snoozed',
  routine_missed: 'Missed'
};

const kindNames = {
  medication: 'Medication',
  'safety-check-in': 'Safety Check-in Routine',
  'scheduled-routine': 'Routine',
  'daily-habit': 'Daily Habit Routine',
  'health-measurement': 'Health Measurement Routine',
  'doctor-appointment': 'Doctor Appointment Routine'
};

/** A note between the senior and a `fellow` caregiver is not the reader's. */
export function activityTitle(event: ActivityEvent, seniorName: string, fellow: string): string {
  const { type, title = '' } = event;
  const verb = lookUp(verbs, type);
  if (verb) return `${verb} ${lookUp(kindNames, fact(event, 'routineTypeCode')) || 'routine'}`;
  if (isVitalEvent(event)) {
    const name = vitalName(vitalKindOf(event));
    return name ? `${name} ${type === 'vital_alert' ? 'Alert' : 'Reading'}` : title || 'Vital Reading';
  }
  if (type === 'notice_sent') return `Sent Note To ${seniorName}`;
  if (type === 'note_alert_sent') return `${seniorName} Contacted ${fellow || 'You'}`;
  if (isNoteOutcome(event)) {
    const word = isNoteAnswer(event) ? answerWord(event) || 'Responded To' : 'Missed';
    if (isToSenior(event)) return `${seniorName} ${word} ${fellow ? `${fellow}'s` : 'Your'} Note`;
    return `${fellow || 'You'} ${word} ${seniorName}'s Note`;
  }
  return title.replace(/[\p{L}\d_]+/gu, (word) => word.replace(/^./u, (first) => first.toUpperCase()));
}

export function activityStatusColor(event: ActivityEvent): Tone {
  const { type } = event;
  if (/taken|confirmed|completed/.test(type)) return 'done';
  if (/snoozed/.test(type)) return 'snoozed';
  if (/missed/.test(type) || type === 'vital_alert') return 'missed';
  if (/skipped/.test(type)) return 'skipped';
  if (type === 'vital_recorded') return 'reading';
  if (type === 'note_alert_sent' || type === 'notice_sent') return 'note';
  if (!isNoteAnswer(event)) return 'other';
  const answer = fact(event, 'userAction');
  return answer === 'skipped' ? 'missed' : answer === 'later' ? 'snoozed' : 'done';
}

export function activityIcon(event: ActivityEvent): string {
  if (isVitalEvent(event)) return (findVitalKind(fact(event, 'vitalType')) ?? vitalKinds.other).iconClass;
  if (/^(note_|notice_sent$)/.test(event.type)) return 'icon-chat-circle-text-duotone';
  return routineIcon(fact(event, 'routineTypeCode'));
}

/** What a caregiver did is never put down to the senior. Among several, a picture does not say whose dose was missed. */
export function activityByline(
  event: ActivityEvent,
  seniorName: string,
  fellow: string,
  hasSeveralSeniors = false
): string {
  if (event.actorType === 'system') return hasSeveralSeniors ? `System · ${seniorName}` : 'System';
  if (event.actorType !== 'caregiver') return `By ${seniorName}`;
  return `By ${fellow || 'You'}`;
}
