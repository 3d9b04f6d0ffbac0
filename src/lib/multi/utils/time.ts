export function delay(milliseconds: number): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, milliseconds);
  });
}

export const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Day/month/year hours:minutes:seconds from the date's own fields. */
export function formatDateTime(value: Date | string, useDashes = false, withoutSeconds = false): string {
  const date = typeof value === 'string' ? new Date(value) : value;
  const day = [twoDigits(date.getDate()), twoDigits(date.getMonth() + 1), date.getFullYear()].join(
    useDashes ? '-' : '/'
  );
  const time = [date.getHours(), date.getMinutes(), ...(withoutSeconds ? [] : [date.getSeconds()])];
  return `${day} ${time.map(twoDigits).join(':')}`;
}
