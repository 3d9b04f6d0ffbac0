/** Every answer is a promise: when the app changes, read them again. */
export const LANDING_FAQ_ITEMS = [
  {
    q: 'What is Tovira?',
    a: 'A care companion for seniors and the people who look after them. It rings for medication and other routines on the TV, the phone or in the browser, and lets the family see how the day is going.'
  },
  {
    q: 'Can I use it on my own, without a caregiver?',
    a: 'Yes. Choose “I am a Senior” when you join and keep your own schedule. You can link a caregiver later, or never.'
  },
  {
    q: 'What do I need to start?',
    a: 'An account, and a phone, tablet or computer with an internet connection. The TV is optional: reminders work without one.'
  },
  {
    q: 'Which TVs does it work on?',
    a: 'TVs and TV boxes that run Android TV. If your TV runs another system, you need such a box plugged into it.'
  },
  {
    q: 'How do I connect the TV?',
    a: 'Open Tovira on the TV, allow the permissions it asks for and choose “Get Started”. It then shows a QR code and a 16-digit code. Scan the one or type the other in the app on your phone.'
  },
  {
    q: 'How do I answer on the TV?',
    a: 'With the remote you already have. The green key means taken, yellow means remind me later, red skips the reminder, and blue is for help.'
  },
  {
    q: 'Will it interrupt my program?',
    a: 'The reminder lies on top of the picture and the program plays on. For that, the TV must allow Tovira to display over other apps.'
  },
  {
    q: 'What if nobody is near the TV?',
    a: 'A reminder goes to every device that is linked to you, such as your phone. Answer on any one of them. The first answer counts.'
  },
  {
    q: 'Can several people share one TV?',
    a: 'Yes, up to six seniors. Each has a schedule of their own.'
  },
  {
    q: 'Is there an app for iPhone and iPad?',
    a: 'Not yet. You can use Tovira in the browser. Don’t rely on a browser alone for important doses: it may stay silent when the page is closed.'
  },
  {
    q: 'What can Tovira remind me of?',
    a: 'Medication, daily habits, health measurements, doctor appointments and safety check-ins. Medication and measurements that belong together can ring as one routine.'
  },
  {
    q: 'What if I can’t take my pills right now?',
    a: 'Ask to be reminded later. The reminder comes back after 20 minutes, or after the time you have chosen, up to ten times. You can also skip it.'
  },
  {
    q: 'What happens when a dose is missed?',
    a: 'It is recorded as missed, and the caregivers who receive missed-dose alerts are told. The waiting time is 30 minutes unless you change it.'
  },
  {
    q: 'Does Tovira know that a pill was really taken?',
    a: 'No. It knows which answer was given, and when. It can’t see the pill box.'
  },
  {
    q: 'What is a safety check-in?',
    a: 'A short message that asks whether all is well. If nobody answers, Tovira asks again. After the number of attempts you have set, the family is alerted. That can take hours, depending on the pauses you choose.'
  },
  {
    q: 'Which health readings can I keep?',
    a: 'Blood pressure and pulse, blood sugar, temperature, heart rate, oxygen saturation, weight, and measurements of your own. You enter them by hand.'
  },
  {
    q: 'Can I show the results to a doctor?',
    a: 'Yes, on your screen. Readings come with charts and tables, and caregivers have reports of taken and missed doses.'
  },
  {
    q: 'How does a caregiver link to a senior?',
    a: 'Each has an account with a personal link code. One of you scans or types the other’s code. Share yours only with people you trust.'
  },
  {
    q: 'Can the whole family help?',
    a: 'Yes. A senior can have several caregivers, each with an access level, from following the day to managing everything. The senior can change a level or pause a link. A caregiver can read along until the link is deleted.'
  },
  {
    q: 'What happens without internet?',
    a: 'An answer given offline is kept on the device and sent when the connection is back. Until then the family sees nothing new, and the schedule can’t be changed.'
  },
  {
    q: 'Is Tovira an emergency service?',
    a: 'No. It sends messages to your caregivers and to nobody else, and a message can be late or go unseen. In an emergency, call your local emergency number.'
  },
  {
    q: 'Does Tovira give medical advice?',
    a: 'No. It reminds you of what you or your caregiver entered, and it doesn’t check doses or interactions. Ask your doctor or pharmacist.'
  },
  {
    q: 'Where is my data, and can I delete my account?',
    a: 'Your schedule, answers and readings are stored online, so that your devices and your caregivers can show them. The app also sends us error reports and usage statistics. You can close your account in Settings. That stops its reminders and signs you out everywhere, but what is stored is not erased.'
  }
];
