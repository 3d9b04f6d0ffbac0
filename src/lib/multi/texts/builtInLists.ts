import type { ListRecord } from './records.ts';

type Item = Pick<ListRecord, 'comboId' | 'body'> & Partial<ListRecord>;

/** The languages that people can choose: position, code, name, flag and record number. */
const languages = [
  [1, 'US', 'English', 'us', 1],
  [2, 'RU', 'Russian', 'ru', 237],
  [3, 'BR', 'Latin America (Brazil)', 'br', 234],
  [5, 'JA', 'Japanese', 'jp', 227],
  [6, 'HANS', 'Chinese (Simplified)', 'cn', 246],
  [7, 'HANT', 'Chinese (Traditional)', 'tw', 247],
  [8, 'FR', 'French', 'fr', 223],
  [9, 'AR', 'Arabic', 'uae', 214],
  [10, 'BG', 'Bulgarian', 'bg', 215],
  [11, 'CS', 'Czech', 'cz', 216],
  [12, 'DA', 'Danish', 'dk', 217],
  [13, 'NL', 'Dutch', 'nl', 232],
  [14, 'ET', 'Estonian', 'ee', 221],
  [15, 'FI', 'Finnish', 'fi', 222],
  [16, 'DE', 'German', 'de', 218],
  [17, 'EL', 'Greek', 'gr', 219],
  [18, 'HI', 'Hindi', 'hi', 245],
  [19, 'HU', 'Hungarian', 'hu', 224],
  [20, 'ID', 'Indonesian', 'id', 225],
  [21, 'IT', 'Italian', 'it', 226],
  [22, 'KO', 'Korean', 'kr', 228],
  [23, 'LV', 'Latvian', 'lv', 230],
  [24, 'LT', 'Lithuanian', 'lt', 229],
  [25, 'NB', 'Norwegian', 'no', 231],
  [26, 'PL', 'Polish', 'pl', 233],
  [27, 'PT', 'Portuguese (Portugal)', 'pt', 235],
  [28, 'RO', 'Romanian', 'ro', 236],
  [29, 'SK', 'Slovak', 'sk', 238],
  [30, 'SL', 'Slovenian', 'si', 239],
  [31, 'ES', 'Spanish', 'es', 220],
  [32, 'SV', 'Swedish', 'se', 240],
  [34, 'TR', 'Turkish', 'tr', 241]
] as const;

// "Fourty" is spelled so in the names of the picture files.
const ones = ['', 'One', 'Two', 'Three', 'Four', 'Five', 'Six', 'Seven', 'Eight', 'Nine', 'Ten', 'Eleven', 'Twelve'];
ones.push('Thirteen', 'Fourteen', 'Fifteen', 'Sixteen', 'Seventeen', 'Eighteen', 'Nineteen');
const tens = ['', '', 'Twenty', 'Thirty', 'Fourty', 'Fifty', 'Sixty', 'Seventy', 'Eighty', 'Ninety'];

function numberWord(value: number): string {
  if (value > 100) return `One Hundred ${numberWord(value - 100)}`;
  if (value === 100) return 'One-Hundred';
  if (value < 20) return ones[value]!;
  return [tens[Math.floor(value / 10)], ones[value % 10]].filter(Boolean).join('-');
}

function wallpaperSizes(position: number): string {
  if ([2, 3, 8].includes(position)) return '4k,fhd,hd,sd';
  if (position >= 4 && position <= 6) return '8k,fhd,hd,sd';
  if (position === 7) return 'fhd,hd,sd';
  if (position === 9) return '8k,4k,2k,fhd,hd,sd';
  return position > 116 ? '2k,fhd,hd,sd' : '4k,2k,fhd,hd,sd';
}

const wallpapers = Array.from({ length: 124 }, (_, index): Item => {
  const position = index + 1;
  const body = position === 1 ? 'Primary' : numberWord(position);
  const folder = position === 1 ? '/images/wallpapers/' : '/appdata/com.drex.tv.shell/media/background/';
  return {
    id: 545 + position,
    timestampId: `2026013105021465${position === 1 ? 1 : position <= 55 ? 2 : position <= 123 ? 3 : 4}`,
    comboId: String(position),
    iconCode: `${folder}wallpaper_${body.toLowerCase().replace(/[ -]/g, '_')}_base.webp`,
    body,
    tag: wallpaperSizes(position)
  };
});

/** Items that are a code and a label, and where they differ from that a second text and a value. */
const items = (...rows: [comboId: string, body: string, subBody?: string, tag?: string][]): Item[] =>
  rows.map(([comboId, body, subBody = '', tag = '']) => ({ comboId, body, subBody, tag }));

const zodiacSigns = 'Aries Taurus Gemini Cancer Leo Virgo Libra Scorpio Sagittarius Capricorn Aquarius Pisces';

const lists: Record<string, Item[]> = {
  SUPPORTED_LANGUAGES: languages.map(([sortOrderId, code, body, flag, id]) => ({
    id,
    timestampId: '20260409171147205',
    sortOrderId,
    comboId: code,
    iconCode: `/flags/${flag}.svg`,
    body,
    tag: code
  })),
  TOVIRATV_WALLPAPERS: wallpapers,
  TOVIRA_ABOUT_LEGAL_INFORMATION: items(
    ['1', 'Privacy Policy', '', '/us/tovira-privacy-policy/'],
    ['2', 'Terms of Service', '', '/us/termsandconditions/']
  ),
  SUGGESTED_LANGUAGE: items(['1', 'US', 'US']),
  WP_LAGS: items(['1', 'us']),
  SYS_ACTIONS_GROUP: items(['1', 'ALL'], ['2', 'STATISTICS', '', 'STATISTICS'], ['4', 'MARKETING', '', 'MARKETING']),
  PROFILE_GENDERS: items(['0', 'Prefer not to say', '', '0'], ['1', 'Man', '', '1'], ['2', 'Woman', '', '2']),
  PROFILE_ZODIAC_SIGNS: items(
    ...zodiacSigns.split(' ').map((sign, index): [string, string] => [String(index + 1), sign])
  ),
  PROFILE_STATUS: items(
    ['1', 'Normal', '', 'N'],
    ['2', 'Deleted', '', 'D'],
    ['3', 'Admin', '', 'A'],
    ['4', 'Manager', '', 'M']
  ),
  NOTE_CAREGIVER_TO_SENIOR: items(
    ['10', 'Call Me', 'Please call me when you can'],
    ['20', "I'm Calling Now", 'I am calling you now, please pick up'],
    ['30', 'Coming Over', 'I am on my way to you'],
    ['40', 'Check Door', 'Someone is at your door'],
    ['50', 'Good Morning', 'Good morning, have a lovely day'],
    ['60', "Don't Forget", 'Please remember what we talked about']
  ),
  NOTE_SENIOR_TO_CAREGIVER: items(
    ['10', 'I have a question', '❓ I have a question for you'],
    ['20', 'Call me when free', '📞 Please call me when you are free'],
    ['30', 'Emergency', '🚨 I need help right now', 'Emergency'],
    ['50', 'Just checking in', '👋 Just checking in, all is well']
  ),
  MENU_LEGAL: items(
    ['10', 'About', '', 'About'],
    ['20', 'Privacy Policy', '', 'Privacy-Policy'],
    ['30', 'Terms and Conditions', '', 'Terms-and-Conditions'],
    ['40', 'Cookie Policy', '', 'Cookie-Policy.html'],
    ['50', 'Compliance Commitment', '', 'Compliance-Commitment.html'],
    ['60', 'Contact', '', 'Contact']
  ),
  USER_ENGAGEMENT_AND_SCORE: items(
    ['SR', 'Success Register', 'User completed registration', '10'],
    ['S30', 'Onboarding complete', 'Completed onboarding and stayed for 30 minutes', '10']
  )
};

/** The English lists that the app brings along, for as long as the language service has sent none. */
export const builtInLists: ListRecord[] = Object.entries(lists).flatMap(([key, entries], list) =>
  entries.map((entry, index) => ({
    // Unique among all lists; those of the service end far below.
    id: (list + 1) * 1000 + index,
    timestampId: '20260131050214651',
    key,
    lag: 'US',
    sortOrderId: index + 1,
    iconCode: '',
    subBody: '',
    tag: '',
    ...entry
  }))
);
