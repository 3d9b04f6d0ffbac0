import type { TextsByArea } from './records.ts';

/** Texts of the public pages. */
export const publicSiteTexts: TextsByArea = {
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.CAREGIVER_CARD': {
    badge: 'For Family — Caregiver',
    item_01: 'Manage their schedule remotely — from anywhere',
    item_02: 'See their screen exactly — know what they see on TV',
    item_03: 'Alert only if a dose is missed or no morning check-in response',
    item_04: 'Schedule morning safety check-ins that greet them with a smile',
    item_05: 'Invite siblings as monitors — share the care',
    title:
      '<strong>No more alarms to call your parents. Know that they are okay, automatically.</strong> You set the schedule on your own phone, the reminder reaches their TV, and you hear from us only when a dose is missed.'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.CTA': {
    heading: 'The pills are taken.<br><em>Everyone can relax.</em>'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.FEATURES': {
    eyebrow: 'Everything included',
    feat_01:
      '<strong>TV Pill Reminders</strong> A see-through reminder over any app. The program keeps playing. The remote confirms.',
    feat_02:
      '<strong>Vitals Tracking</strong> Blood pressure, glucose and more are scheduled, logged and charted. Open the report and show it to the doctor.',
    feat_03:
      '<strong>Smart Doctor Reminders</strong> Enter the date once. Reminders follow in the days before, on the morning, and shortly before the visit.',
    feat_04:
      '<strong>Morning Safety Check-ins</strong> A friendly good morning on the TV. If nobody answers after a few tries, the caregiver is alerted.',
    feat_05:
      '<strong>SOS on the Remote</strong> On a TV reminder, blue is the help key. In the app, “Emergency” alerts the caregiver at once.',
    feat_06:
      '<strong>Full Family Access</strong> One care manager in full control. Siblings join as monitors. Up to 6 seniors on one TV.',
    heading: 'Not just a pill reminder.'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.FOOTER': {
    copyright: '© 2026 Tovira. All rights reserved.'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.HERO': {
    also_on: 'Also on APK & Web, Amazon, Huawei AppGallery',
    headline_1: 'Your pills, <em>on your TV.</em>',
    headline_2: 'Your parents, always <em>okay.</em>',
    store_app_label: 'Download on the',
    store_google_label: 'Get it on',
    subtitle:
      'Tovira reminds seniors of their medication right on the TV screen. The family hears about it only when something is wrong. No new technology to learn. Just peace of mind.'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.HOW_IT_WORKS': {
    eyebrow: 'How it works',
    heading: 'Set up once. <em>Works forever.</em>',
    step_01:
      '<strong>Caregiver sets the schedule</strong> Link up once. Then add medications, measurements and check-ins from your own phone, in minutes.',
    step_02:
      '<strong>Reminder appears on TV</strong> At the scheduled time, the reminder shows on top of the program. Nothing is interrupted.',
    step_03:
      '<strong>Senior confirms with remote</strong> One press of OK on the remote they know. No touch screen. No menus.',
    step_04:
      '<strong>Family stays informed</strong> All well? Your phone stays quiet. As soon as a dose or a check-in counts as missed, you are alerted.'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.NAV': {
    faq: 'FAQ',
    features: 'Features',
    home: 'Home',
    how_it_works: 'How It Works',
    join_button: 'Join or Log In'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.SENIOR_CARD': {
    badge: 'For You — Senior',
    item_01: 'Reminder appears on your TV while you watch',
    item_02: 'Press OK with your remote — nothing else needed',
    item_03: 'If you miss it, your phone reminds you after a short delay',
    item_04: 'Your family worries less, and calls to chat instead of asking about your pills',
    item_05: 'If the TV is off, it wakes up automatically for your reminder',
    title:
      '<strong>We make sure you never forget your medication.</strong> A reminder shows on your TV while your program plays on. Press OK on your remote. Nothing new to learn.'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.STATS': {
    stat_01: '<strong>9 hrs+</strong> seniors spend watching TV every day',
    stat_02: '<strong>3 in 4</strong> seniors have at least one chronic condition',
    stat_03: '<strong>39%</strong> of missed doses happen simply because they forgot',
    stat_04: '<strong>94%</strong> improvement in medication adherence'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.TESTIMONIALS': {
    author_01: 'Anna B. · Daughter<br><em>An example, not a customer</em>',
    author_02: 'Josef B. · Senior<br><em>An example, not a customer</em>',
    author_03: 'Daniel B. · Son<br><em>An example, not a customer</em>',
    eyebrow: 'What families say',
    heading: 'Real people. <em>Real peace of mind.</em>',
    quote_01: '“When I call Mom, I want to ask about her garden. Not about her pills.”',
    quote_02: '“Don’t give me another gadget. I have a TV, and I know where the remote is.”',
    quote_03: '“My sister and I live far apart. We both want to know that Dad is fine.”'
  },
  'TOVIRA.PUBLIC_WEB.PAGES.HOME.TWO_WORLDS': {
    eyebrow: 'Who is Tovira for?',
    heading: 'One app. <em>Two lives made easier.</em>'
  }
};
