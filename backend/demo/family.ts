// Who the demo people are, what they keep to, and what happened to them in the last month.
import type { CaregiverNote, Profile, ProfileLink, VitalReading, VitalType } from '#stores/records/types.ts';
import type { NewRoutine } from '../seed.ts';

export type DemoName = 'margaret' | 'anna' | 'josef' | 'clara';

type Person = Partial<Profile> &
  Pick<Profile, 'nickname' | 'isSenior' | 'isCaregiver'> & {
    /** For the person at the terminal. */
    role: string;
    /** The picture that a new member of this role gets. */
    portrait?: string;
  };

export const people: Record<DemoName, Person> = {
  margaret: {
    role: 'senior',
    portrait: 'default-senior',
    nickname: 'Margaret',
    isSenior: true,
    isCaregiver: false,
    genderId: '2',
    birthday: new Date('1946-03-14'),
    bloodType: 'A+',
    allergies: 'Penicillin',
    chronicConditions: 'High blood pressure, type 2 diabetes',
    emergencyContact: 'Anna (daughter), +1 555 555 0142',
    primaryPhysician: 'Dr. Weber, City Clinic',
    weight: 68,
    height: 163
  },
  anna: {
    role: 'caregiver',
    portrait: 'default-caregiver',
    nickname: 'Anna',
    isSenior: false,
    isCaregiver: true,
    genderId: '2',
    birthday: new Date('1974-09-02')
  },
  josef: {
    role: 'senior and caregiver',
    portrait: 'default-both',
    nickname: 'Josef',
    isSenior: true,
    isCaregiver: true,
    genderId: '1',
    birthday: new Date('1950-11-23'),
    bloodType: 'O+',
    chronicConditions: 'Glaucoma, high blood pressure',
    emergencyContact: 'Anna (niece), +1 555 555 0142',
    primaryPhysician: 'Dr. Okafor',
    weight: 82,
    height: 178
  },
  clara: { role: 'no role yet', nickname: 'Clara', isSenior: false, isCaregiver: false }
};

type Link = Pick<ProfileLink, 'relationship' | 'accessLevelCode'> & {
  senior: DemoName;
  caregiver: DemoName;
  /** What rang on the senior's devices, by the hours ago. */
  notes: Record<number, string>;
  /** By the days ago. */
  journal: Record<number, [CaregiverNote['category'], string]>;
};

/** In the order in which people see them. */
export const links: Link[] = [
  {
    senior: 'margaret',
    caregiver: 'anna',
    relationship: 'daughter',
    accessLevelCode: 'full-account-manager',
    notes: {
      1: 'I will bring your new tablets tomorrow. Love you, Mum!',
      47: 'Your blood pressure was a little high. Sit down for a while, I will call you.',
      220: 'The children are coming along at the weekend.'
    },
    journal: {
      1: ['observation', 'In good spirits. We walked to the bakery and back without a rest.'],
      2: ['symptom', 'Headache after a short night, blood pressure 158/94. Better after a nap.'],
      6: ['observation', 'Filled the pill box for two weeks. Metformin is running low.'],
      12: ['symptom', 'A little dizzy when she got up from the sofa. Gone after a glass of water.'],
      19: ['doctors-order', 'Dr. Weber: stay on Ramipril 5 mg, less salt, and bring the readings to the next visit.'],
      27: ['observation', 'She likes the reminders on the TV: no more searching for her glasses.']
    }
  },
  {
    senior: 'josef',
    caregiver: 'anna',
    relationship: 'other-relative',
    accessLevelCode: 'care-manager',
    notes: { 28: 'Shall I drive you to the eye doctor?' },
    journal: {
      3: ['symptom', 'His left knee hurts on the stairs, so he left out his walk.'],
      10: ['doctors-order', 'Dr. Okafor: eye drops every evening, also when the eyes feel fine.'],
      22: ['observation', 'Back at the chess club, and eating well.']
    }
  },
  {
    senior: 'margaret',
    caregiver: 'josef',
    relationship: 'other-relative',
    accessLevelCode: 'family-monitor',
    notes: { 98: 'Coffee at my place tomorrow, big sister?' },
    journal: {
      3: ['observation', 'Came over for coffee and won at cards, twice.'],
      15: ['symptom', 'A slight cough, no fever.']
    }
  }
];

export type Lapse = 'snoozed' | 'skipped' | 'missed';

/** A routine as its form was filled in. `lapses` are by the days ago: all other days it was answered at once. */
type Habit = Partial<NewRoutine> & { lapses?: Record<number, Lapse> };

const medication = (time: string, ...meds: [name: string, dose: string, type?: string][]): Habit => ({
  routineTypeCode: 'medication',
  title: meds.map(([name]) => name).join(', '),
  time,
  meds: meds.map(([name, dose, type = 'tablet']) => ({
    id: crypto.randomUUID(),
    name,
    type,
    dose,
    amount: type === 'drops' ? '2' : '1'
  })),
  timesPerDay: 1
});

const measurement = (time: string, measurementType: VitalType, title: string, low: number, high: number): Habit => ({
  routineTypeCode: 'health-measurement',
  title,
  time,
  measurementType,
  alertThresholdEnabled: true,
  alertThresholdLow: low,
  alertThresholdHigh: high
});
const bloodPressure = (time: string) => measurement(time, 'blood-pressure-pulse', 'Blood Pressure & Pulse', 95, 150);
const bloodSugar = (time: string) => measurement(time, 'blood-sugar-glucose', 'Blood Sugar / Glucose', 70, 180);

const habit = (time: string, habitCategory: string, title: string, details: string): Habit => ({
  routineTypeCode: 'daily-habit',
  title,
  details,
  time,
  habitCategory,
  habitCustomName: ''
});

const checked: VitalType[] = ['weight', 'heart-rate-pulse', 'body-temperature', 'oxygen-saturation'];

const healthCheck = (time: string, ...selectedDays: string[]): Habit => ({
  routineTypeCode: 'scheduled-routine',
  title: 'Health check',
  details: 'The scales and the tape are in the bathroom.',
  time,
  frequencyType: 'select-days',
  selectedDays,
  vitals: checked.map((type) => ({ id: crypto.randomUUID(), type })),
  customMeasurement: 'Waist'
});

const checkIn = (time: string, message: string): Habit => ({
  routineTypeCode: 'safety-check-in',
  title: 'Safety Check-in',
  details: message,
  time,
  checkInWindow: 'specific-time',
  checkInRetryMinMin: 30,
  checkInRetryMinMax: 360,
  checkInMaxRetries: 5,
  checkInMessage: message,
  checkInAlertMood: 'standard-balanced',
  checkInDeliveryType: 'standard'
});

type Visit = { doctor: string; specialty: string; inDays: number; time: string; place: string; notes: string };

/** For each value that a kind of reading has: where it lies as a rule, and how far it strays. */
type Body = Record<VitalType, Partial<Record<keyof VitalReading, [usual: number, spread: number]>>>;

export type Senior = {
  devices: { deviceType: 'mobile' | 'tablet' | 'tv'; deviceName: string }[];
  /** In the order of the list. */
  habits: Habit[];
  /** None of its reminders may fall on today, also when a weekend puts it off by two days. */
  visit: Visit;
  body: Body;
  /** Values out of the usual, by the days ago. */
  outliers: Record<number, Partial<VitalReading>>;
};

export const seniors: Partial<Record<DemoName, Senior>> = {
  margaret: {
    devices: [
      { deviceType: 'mobile', deviceName: 'Phone in the handbag' },
      { deviceType: 'tv', deviceName: 'Bedroom TV' }
    ],
    habits: [
      { ...medication('08:00', ['Ramipril', '5 mg'], ['Metformin', '500 mg']), lapses: { 4: 'snoozed', 17: 'missed' } },
      healthCheck('08:30', 'monday', 'thursday', 'saturday'),
      { ...bloodPressure('09:00'), details: 'Relax for 5 minutes before measuring.', lapses: { 9: 'missed' } },
      checkIn('10:00', 'Hello Margaret, is everything all right?'),
      { ...bloodSugar('12:00'), lapses: { 13: 'skipped' } },
      {
        ...habit('15:00', 'hydration', 'Hydration', 'Drink a glass of water'),
        lapses: { 1: 'snoozed', 3: 'skipped' }
      },
      { ...medication('19:30', ['Atorvastatin', '20 mg']), lapses: { 1: 'missed', 11: 'snoozed', 24: 'missed' } }
    ],
    visit: {
      doctor: 'Dr. Weber',
      specialty: 'Cardiology',
      inDays: 9,
      time: '10:30',
      place: 'City Clinic, 2nd floor',
      notes: 'Bring the list of medicines.'
    },
    body: {
      'blood-pressure-pulse': { systolic: [123, 9], diastolic: [77, 5], pulse: [71, 5] },
      'blood-sugar-glucose': { glucose: [98, 13] },
      'heart-rate-pulse': { heartRate: [72, 6] },
      weight: { weight: [68, 1] },
      'body-temperature': { temperature: [36.6, 0.3] },
      'oxygen-saturation': { spo2: [97, 1], pulse: [72, 5] },
      other: { value: [86, 1] }
    },
    outliers: { 2: { systolic: 158, diastolic: 94 }, 20: { glucose: 186 } }
  },
  josef: {
    devices: [{ deviceType: 'tablet', deviceName: 'Kitchen tablet' }],
    habits: [
      { ...medication('08:15', ['Amlodipine', '5 mg']), lapses: { 5: 'missed', 14: 'missed', 21: 'snoozed' } },
      { ...bloodPressure('08:45'), lapses: { 5: 'missed', 18: 'skipped' } },
      healthCheck('09:30', 'wednesday', 'sunday'),
      { ...bloodSugar('11:30'), frequencyType: 'every-x-days', intervalValue: 3 },
      {
        ...habit('16:00', 'short-walk', 'Short walk', 'Once around the park'),
        lapses: { 2: 'skipped', 3: 'skipped', 6: 'missed', 16: 'skipped' }
      },
      { ...medication('19:00', ['Latanoprost', '', 'drops']), lapses: { 11: 'missed', 12: 'missed' } },
      { ...habit('17:00', 'stretch', 'Stretch', 'Ten minutes for the back'), isActive: false }
    ],
    visit: {
      doctor: 'Dr. Okafor',
      specialty: 'Ophthalmology',
      inDays: 4,
      time: '14:00',
      place: 'Eye Center',
      notes: ''
    },
    body: {
      'blood-pressure-pulse': { systolic: [132, 9], diastolic: [82, 5], pulse: [66, 4] },
      'blood-sugar-glucose': { glucose: [91, 7] },
      'heart-rate-pulse': { heartRate: [66, 4] },
      weight: { weight: [82, 1] },
      'body-temperature': { temperature: [36.5, 0.3] },
      'oxygen-saturation': { spo2: [96, 1], pulse: [67, 4] },
      other: { value: [99, 1] }
    },
    outliers: {}
  }
};
