export const benefits = [
  {
    emoji: '📺',
    iconClass: 'icon-television-simple-duotone',
    title: 'Works on any Android TV',
    text: 'Amazon TV, Samsung, LG, Sony, Hisense, Xiaomi. If the TV runs Android TV, Tovira works on it. <b>One app. Any brand.</b>'
  },
  {
    emoji: '🎮',
    iconClass: 'icon-game-controller-duotone',
    title: 'Only the remote is needed',
    text: 'No touchscreen. No new device. Your family member uses <b>the remote they already have.</b> Green, yellow, or red key to respond.'
  },
  {
    emoji: '👨\u200d👩\u200d👧',
    iconClass: 'icon-users-three-duotone',
    title: 'Up to 6 seniors on one TV',
    text: 'Two people in the same home can both use the same TV. When both have a reminder at the same time, <b>the screen splits so each person sees their own message.</b>'
  },
  {
    emoji: '📋',
    iconClass: 'icon-devices-duotone',
    title: 'Phone and TV work together',
    text: 'The reminder appears on both the TV and the phone at the same time. <b>If your family member responds on one device, the other stops immediately.</b>'
  }
];

export const steps: { title: string; text: string; parts?: [label: string, explanation: string][] }[] = [
  {
    title: 'Install Tovira on the TV',
    text: 'Open the Google Play Store on the Android TV. Search for "Tovira" and install the app.'
  },
  {
    title: 'Allow two permissions',
    text: 'Tovira asks for two permissions on first launch. The first permission allows Tovira to show notifications over other apps such as Netflix. The second permission allows Tovira to read remote control input. Both are required. The TV guides you through each one.',
    parts: [
      ['Display over other apps', 'Allows the reminder to appear over Netflix, YouTube, and any other app.'],
      [
        'Accessibility access',
        'Allows Tovira to detect remote control input so your family member can respond with the green, yellow, or red key.'
      ]
    ]
  },
  {
    title: 'A QR code appears on the TV screen',
    text: 'Tovira shows a unique QR code on the TV. It stays on screen until you scan it.'
  },
  {
    title: 'Scan the QR code from this app',
    text: 'Tap the button below and point your phone camera at the TV. The connection is complete in seconds.'
  }
];
