/* A caregiver's pages write times the British way, whatever the app's language. */

/** Making a format takes far longer than using one, so each is made once, when it is first needed. */
function formatter(options: Intl.DateTimeFormatOptions): (moment: Date | number) => string {
  let format: Intl.DateTimeFormat | undefined;
  return (moment) => {
    if (Number.isNaN(new Date(moment).getTime())) return '';
    return (format ??= new Intl.DateTimeFormat('en-GB', options)).format(moment);
  };
}

/** "08:04". */
export const clockTime = formatter({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });
/** "Thu 5 Mar". */
export const shortDate = formatter({ weekday: 'short', day: 'numeric', month: 'short' });
/** "Thursday 5 March 2026". */
export const longDate = formatter({ weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' });
