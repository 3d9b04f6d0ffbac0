// The ride to a visit to the doctor, which the caregivers are asked to arrange.
import type { Context } from '../context.ts';
import { textOf } from '../http.ts';
import { dayAt, nextOccurrence, toZone } from './nextOccurrence.ts';
import type { News } from './news.ts';
import type { People } from './people.ts';
import { seniorName } from './reports.ts';
import type { Routines } from './routines.ts';

/** Asks for the ride that a routine needs, if it is time for that. */
export type AskForRide = (routineId: string, now: Date) => void;

export function createRides(
  { documents }: Pick<Context, 'documents'>,
  people: People,
  news: News,
  routines: Routines
): AskForRide {
  /**
   * From two days before the visit on, with the next reminder or as soon as it is entered. The routine remembers for which
   * visit that was, so that neither a further reminder nor an edit nor a pause asks again; another day or hour does.
   */
  return function askForRide(routineId, now) {
    const routine = routines.runningRoutine(routineId);
    const visit = routine?.appointmentNeedsTransport && nextOccurrence(routine, now);
    if (!visit || Number(visit) === Number(routine.rideAskedFor)) return;
    const zone = toZone(routine.timezone);
    if (dayAt(now, zone).add({ days: 2 }).compare(dayAt(visit, zone)) < 0) return;

    const { seniorProfileId, title, appointmentDate, time, appointmentLocation } = routine;
    const links = people.caregiversOf(seniorProfileId, 'missed');
    if (!links.length) return; // The first one to be linked is asked.
    documents.commit([{ update: `routines/${routineId}`, data: { rideAskedFor: visit } }]);
    const senior = people.personOf(seniorProfileId);
    const moment = `${textOf(appointmentDate)} at ${textOf(time)}`;
    const body = [textOf(title), moment, textOf(appointmentLocation)].filter(Boolean).join(' · ');
    for (const link of links) {
      const words = { title: `${seniorName(link, senior)} needs a ride`, body };
      news.tell(link.caregiverProfileId!, words, `ride ${routineId}`);
    }
  };
}
