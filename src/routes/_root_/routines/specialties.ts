export const appointmentSpecialties = [
  { value: 'general-practice', label: 'General Practice' },
  { value: 'cardiology', label: 'Cardiology' },
  { value: 'dermatology', label: 'Dermatology' },
  { value: 'endocrinology', label: 'Endocrinology' },
  { value: 'gastroenterology', label: 'Gastroenterology' },
  { value: 'neurology', label: 'Neurology' },
  { value: 'oncology', label: 'Oncology' },
  { value: 'ophthalmology', label: 'Ophthalmology' },
  { value: 'orthopedics', label: 'Orthopedics' },
  { value: 'pediatrics', label: 'Pediatrics' },
  { value: 'psychiatry', label: 'Psychiatry' },
  { value: 'pulmonology', label: 'Pulmonology' },
  { value: 'rheumatology', label: 'Rheumatology' },
  { value: 'urology', label: 'Urology' },
  { value: 'dentist', label: 'Dentist' },
  { value: 'physiotherapy', label: 'Physiotherapy' },
  { value: 'other', label: 'Other' }
];

/** One that this version doesn't know stands as it is stored. */
export const specialtyLabel = (specialty: string): string =>
  appointmentSpecialties.find(({ value }) => value === specialty)?.label ?? specialty;
