/** What a language button shows: the service calls English "US". */
export const languageCode = (language: string) => (language === 'US' ? 'EN' : language);
