/** One translated text, as the language service sends it. */
export interface StringRecord {
  id: number;
  /** Time of the last change: year to millisecond, 17 digits, UTC. */
  timestampId: string;
  fullKey: string;
  lag: string;
  isHTMLFormat: boolean;
  displayLinesOnMobile: number;
  displayLInesOnPC: number;
  /** May hold markup and placeholders such as "[CITY_NAME]". */
  body: string;
  tag: string;
}

/** One item of one named list, as the language service sends it. */
export interface ListRecord {
  id: number;
  timestampId: string;
  /** The list's name. */
  key: string;
  lag: string;
  sortOrderId: number;
  comboId: string;
  /** Address of a picture, or empty. */
  iconCode: string;
  body: string;
  subBody: string;
  /** A value whose meaning depends on the list. */
  tag: string;
}

/** English texts by the area of their string key and their own name in it. */
export type TextsByArea = Record<string, Record<string, string>>;
