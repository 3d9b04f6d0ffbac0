import armchair from './assets/armchair.svg?no-inline';
import cat from './assets/cat.svg?no-inline';
import farHome from './assets/far-home.svg?no-inline';
import featureDoctor from './assets/features/doctor.svg?no-inline';
import featureFamily from './assets/features/family.svg?no-inline';
import featureHelp from './assets/features/help.svg?no-inline';
import featureMorning from './assets/features/morning.svg?no-inline';
import featureTv from './assets/features/tv.svg?no-inline';
import featureVitals from './assets/features/vitals.svg?no-inline';
import nightCottage from './assets/night-cottage.svg?no-inline';
import nightTown from './assets/night-town.svg?no-inline';
import portraitDaniel from './assets/portrait-daniel.svg?no-inline';
import stepCalm from './assets/steps/calm.svg?no-inline';
import stepReminder from './assets/steps/reminder.svg?no-inline';
import stepRemote from './assets/steps/remote.svg?no-inline';
import stepSchedule from './assets/steps/schedule.svg?no-inline';
import tvSet from './assets/tv-set.svg?no-inline';
import tvToPhone from './assets/tv-to-phone.svg?no-inline';
import windowCaregiver from './assets/window-caregiver.svg?no-inline';
import windowSenior from './assets/window-senior.svg?no-inline';

const drawing = (file: string, width: number, height: number) => ({ file, viewBox: `0 0 ${width} ${height}` });

/** For `<Art {...drawings.cat} />`. */
export const drawings = {
  armchair: drawing(armchair, 340, 440),
  cat: drawing(cat, 220, 130),
  farHome: drawing(farHome, 340, 440),
  featureDoctor: drawing(featureDoctor, 280, 110),
  featureFamily: drawing(featureFamily, 640, 180),
  featureHelp: drawing(featureHelp, 280, 110),
  featureMorning: drawing(featureMorning, 280, 110),
  featureTv: drawing(featureTv, 400, 260),
  featureVitals: drawing(featureVitals, 280, 110),
  nightCottage: drawing(nightCottage, 320, 400),
  nightTown: drawing(nightTown, 320, 400),
  portraitDaniel: drawing(portraitDaniel, 160, 160),
  stepCalm: drawing(stepCalm, 240, 170),
  stepReminder: drawing(stepReminder, 240, 170),
  stepRemote: drawing(stepRemote, 240, 170),
  stepSchedule: drawing(stepSchedule, 240, 170),
  tvSet: drawing(tvSet, 680, 510),
  tvToPhone: drawing(tvToPhone, 420, 250),
  windowCaregiver: drawing(windowCaregiver, 210, 216),
  windowSenior: drawing(windowSenior, 210, 216)
};
