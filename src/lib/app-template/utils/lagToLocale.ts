const locales: Record<string, string> = {
  US: 'en-US',
  BR: 'pt-BR',
  HANS: 'zh-CN',
  HANT: 'zh-TW',
  TW: 'zh-TW',
  JP: 'ja-JP',
  JA: 'ja-JP',
  KR: 'ko-KR',
  KO: 'ko-KR'
};

/** The locale for dates and times of one of the app's language codes. */
export const lagToLocale = (code: string): string => locales[code] ?? code.toLowerCase();
