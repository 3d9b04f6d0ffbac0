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
export function lagToLocale(code: string): string {
  const locale = locales[code] ?? code.toLowerCase();
  try {
    Intl.getCanonicalLocales(locale);
    return locale;
  } catch {
    return 'en-US'; // Nobody checks the stored code, and a clock can't be written with any text.
  }
}
