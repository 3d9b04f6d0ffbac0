import { paths } from '#navigation/paths.ts';

/** What differs between the two sides: where they come from, and their pages about each of the two people. */
export const linkPages = {
  caregiver: {
    home: paths.dashboard,
    views: { senior: paths.editLink, caregiver: paths.caregiverEditMyProfileLink },
    ownSublabel: 'How the Senior sees you.'
  },
  senior: {
    home: paths.care,
    views: { caregiver: paths.editCaregiver, senior: paths.seniorEditMyProfileLink },
    ownSublabel: 'How caregivers see you.'
  }
};
