import type { VitalType } from '#stores/records/types.ts';
import type { VitalField } from '#stores/vitals/vitalKinds.ts';

/** A column of the table: one of the numbers, alone or with its unit, or one of the reading's words. */
export type TableCell = VitalField | 'valueWithUnit' | 'mealContext' | 'label' | 'unit';

/** What the screens of the readings say and show for a kind. Its numbers and their units stand in `vitalKinds`. */
interface VitalScreen {
  /** Each place has its own name for a kind. */
  names: { drawer: string; list: string; tile: string; history: string };
  drawerText: string;
  /** `title` follows "Log" or "Edit", `asked` "Enter your" or "Update your". The picture is the kind's unless given. */
  dialog: { title: string; asked: string; saved: string; iconClass?: string };
  /** The numbers that the feed tells, each after the word that it is known by there. */
  told: Record<string, VitalField>;
  /** `noun` is for the question before a reading is deleted. */
  table: { columns: Record<string, TableCell>; noun: string; showLoaderAfterEdit?: boolean };
}

export const vitalScreens: Record<VitalType, VitalScreen> = {
  'blood-pressure-pulse': {
    names: {
      drawer: 'Blood Pressure & Pulse',
      list: 'Blood Pressure & Pulse',
      tile: 'Blood pressure & pulse',
      history: 'Blood Pressure'
    },
    drawerText: 'Record your systolic/diastolic pressure and heart rate.',
    dialog: {
      title: 'Blood Pressure',
      asked: 'blood pressure reading',
      saved: 'Blood pressure reading saved!',
      iconClass: 'icon-pulse-duotone'
    },
    told: { systolic: 'systolic', diastolic: 'diastolic', pulse: 'pulse' },
    table: {
      columns: { SYS: 'systolic', DIA: 'diastolic', BPM: 'pulse' },
      noun: 'blood pressure',
      showLoaderAfterEdit: true
    }
  },
  'blood-sugar-glucose': {
    names: {
      drawer: 'Blood Sugar',
      list: 'Blood Sugar / Glucose',
      tile: 'Blood sugar',
      history: 'Blood Sugar / Glucose'
    },
    drawerText: 'Log your glucose level before or after meals.',
    dialog: {
      title: 'Blood Sugar / Glucose',
      asked: 'blood sugar / glucose reading',
      saved: 'Blood sugar reading saved!'
    },
    told: { glucose: 'glucose' },
    table: { columns: { Glucose: 'glucose', Context: 'mealContext' }, noun: 'blood sugar' }
  },
  'heart-rate-pulse': {
    names: { drawer: 'Heart Rate', list: 'Heart Rate / Pulse', tile: 'Heart rate', history: 'Heart Rate / Pulse' },
    drawerText: 'Track your resting or active pulse rate.',
    dialog: { title: 'Heart Rate', asked: 'heart rate reading', saved: 'Heart rate reading saved!' },
    told: { pulse: 'heartRate' },
    table: { columns: { 'Heart Rate': 'heartRate' }, noun: 'heart rate' }
  },
  weight: {
    names: { drawer: 'Weight', list: 'Weight', tile: 'Weight', history: 'Weight' },
    drawerText: 'Keep a log of your body weight over time.',
    dialog: { title: 'Weight', asked: 'weight reading', saved: 'Weight reading saved!' },
    told: { weight: 'weight' },
    table: { columns: { Weight: 'weight', Unit: 'unit' }, noun: 'weight' }
  },
  'body-temperature': {
    names: {
      drawer: 'Body Temperature',
      list: 'Body Temperature',
      tile: 'Body temperature',
      history: 'Body Temperature'
    },
    drawerText: 'Record your temperature when you feel unwell or routinely.',
    dialog: { title: 'Body Temperature', asked: 'body temperature reading', saved: 'Temperature reading saved!' },
    told: { temperature: 'temperature' },
    table: { columns: { Temperature: 'valueWithUnit' }, noun: 'temperature' }
  },
  'oxygen-saturation': {
    names: {
      drawer: 'Oxygen Saturation',
      list: 'Oxygen Saturation (SpO2)',
      tile: 'Oxygen saturation',
      history: 'Oxygen Saturation (SpO2)'
    },
    drawerText: 'Log your SpO2 reading from a pulse oximeter.',
    dialog: { title: 'Oxygen Saturation', asked: 'SpO2 reading', saved: 'SpO2 reading saved!' },
    told: { oxygenSaturation: 'spo2' },
    table: { columns: { SpO2: 'spo2', Pulse: 'pulse' }, noun: 'SpO2' }
  },
  other: {
    names: { drawer: 'Other Measurement', list: 'Other', tile: 'Other measurement', history: 'Custom Measurement' },
    drawerText: 'Record any other health reading not listed above.',
    dialog: { title: 'Custom Measurement', asked: 'measurement details', saved: 'Custom reading saved!' },
    told: {}, // Its word is its own label.
    table: { columns: { Label: 'label', Value: 'value', Unit: 'unit' }, noun: 'custom' }
  }
};
