// Field values: plain JavaScript inside the backend, tagged JSON on the wire. Values in the store never change; a new
// version of a document shares whatever stayed the same.
import { DatabaseError } from './errors.ts';

/**
 * A value of undefined is never stored: it stands for a missing field in getField and withField.
 * The functions here that build such objects freeze them, so that versions of a document can share
 * nested maps and lists.
 */
export type Fields = { readonly [name: string]: unknown };
/**
 * One member, whose name is the tag that decodeValue switches on.
 */
export type WireValue = { [type: string]: unknown };
export type WireFields = { [name: string]: WireValue };
export type FieldPath = readonly string[];

/** A document named by a value, as the position of a cursor does. */
export class Reference {
  /**
   * Comes without the prefix that toPath strips, and is all that compareValues looks at.
   */
  readonly path: string;
  /** The database that the client named it in. */
  readonly root: string;

  constructor(path: string, root = '') {
    this.path = path;
    this.root = root;
  }
}

/** Bytes and places on the globe: kept and compared, never looked into. */
class Opaque {
  /**
   * Doubles as the tag on the wire, so encodeValue can put the value back under the name it came
   * with.
   */
  readonly type: 'bytesValue' | 'geoPointValue';
  readonly content: unknown;

  constructor(type: Opaque['type'], content: unknown) {
    this.type = type;
    this.content = content;
  }
}

/**
 * Includes the last slash, so that root and path joined give the full name again.
 */
const documentsRoot = /^projects\/[^/]+\/databases\/[^/]+\/documents\//;

/** `routines/1` for the full name of a document. */
export function toPath(name: unknown): string {
  // A name without the prefix comes out of the replacement unchanged, which the comparison with
  // `name` below detects. Anything but a string becomes an empty path and fails on its empty
  // segment. Collections and documents take turns in a path, so `routines/1` passes with two
  // segments and `routines/1/steps` fails with three.
  const path = typeof name === 'string' ? name.replace(documentsRoot, '') : '';
  const segments = path.split('/');
  if (path === name || segments.length % 2 || segments.includes('')) {
    throw new DatabaseError('INVALID_ARGUMENT', `${JSON.stringify(name)} is not the name of a document.`);
  }
  return path;
}

function checkName(name: string): string {
  // This also turns away `__proto__`: assigned to a plain object, it would set the prototype
  // instead of a field.
  if (/^__.*__$/.test(name) && name !== '__name__' && name !== '__type__') {
    throw new DatabaseError('INVALID_ARGUMENT', `The field name ${name} is reserved.`);
  }
  return name;
}

function decodeTime(text: unknown): Date {
  const time = new Date(String(text));
  // The year of an invalid date is NaN, which fails every comparison. Hence the negated range:
  // asking for a year below 1 or above 9999 would let NaN pass.
  if (!(time.getUTCFullYear() >= 1 && time.getUTCFullYear() <= 9999)) {
    throw new DatabaseError('INVALID_ARGUMENT', `${JSON.stringify(text)} is not a time.`);
  }
  return time;
}

/** Times lose what is finer than a millisecond, which no client of ours writes. */
export function decodeValue(value: WireValue): unknown {
  // Only the first member counts. A missing value or an empty object has no type and ends in the
  // default case.
  const [type, content] = Object.entries(value ?? {})[0] ?? [];
  switch (type) {
    case 'nullValue':
      return null;
    case 'booleanValue':
    case 'stringValue':
      return content;
    case 'integerValue':
    case 'doubleValue':
      // Integers arrive as text, and so do NaN, the infinities and -0. After this, nothing tells
      // an integer from a double: 1 and 1.0 are the same value, and go out again as an integer.
      return Number(content);
    case 'timestampValue':
      return decodeTime(content);
    case 'referenceValue':
      // toPath runs first and throws if the prefix is missing, so the root is there to be found.
      return new Reference(toPath(content), documentsRoot.exec(String(content))?.[0]);
    case 'bytesValue':
    case 'geoPointValue':
      return Object.freeze(new Opaque(type, content));
    case 'arrayValue':
      return Object.freeze(((content as { values?: WireValue[] }).values ?? []).map(decodeValue));
    case 'mapValue':
      return decodeFields((content as { fields?: WireFields }).fields);
    default:
      throw new DatabaseError('INVALID_ARGUMENT', `${JSON.stringify(value)} is not a value.`);
  }
}

export function decodeFields(fields: WireFields = {}): Fields {
  const result: Record<string, unknown> = {};
  // Nested maps come back here through decodeValue, so names are checked and maps frozen at every
  // depth.
  for (const name in fields) result[checkName(name)] = decodeValue(fields[name]!);
  return Object.freeze(result);
}

export function encodeValue(value: unknown): WireValue {
  if (value === null) return { nullValue: null };
  if (typeof value === 'string') return { stringValue: value };
  if (typeof value === 'boolean') return { booleanValue: value };
  if (typeof value === 'number') {
    // Must come before the test for integers: -0 counts as one, and String(-0) is '0', which loses
    // the sign.
    if (Object.is(value, -0)) return { doubleValue: '-0' };
    if (Number.isSafeInteger(value)) return { integerValue: String(value) };
    // JSON has no NaN or infinity and would turn them into null, so they travel as text.
    return { doubleValue: Number.isFinite(value) ? value : String(value) };
  }
  if (value instanceof Date) return { timestampValue: value.toISOString() };
  if (value instanceof Reference) return { referenceValue: value.root + value.path };
  if (value instanceof Opaque) return { [value.type]: value.content };
  if (Array.isArray(value)) return { arrayValue: { values: value.map(encodeValue) } };
  return { mapValue: { fields: encodeFields(value as Fields) } };
}

export function encodeFields(fields: Fields): WireFields {
  const result: WireFields = {};
  for (const name in fields) result[name] = encodeValue(fields[name]);
  return result;
}

/** The store's own copy of what care logic hands over. Members that are undefined are left out. */
export function ownValue(value: unknown): unknown {
  // A new Date, so that a later change to the caller's object does not reach the store. decodeTime
  // also applies the limits on the year.
  if (value instanceof Date) return decodeTime(value.toISOString());
  if (Array.isArray(value)) return Object.freeze(value.map(ownValue));
  if (value === null || typeof value !== 'object' || value instanceof Reference || value instanceof Opaque) {
    // References and opaque values pass as they are, which is why 'object' is in the list.
    // Functions, symbols, bigints and undefined are refused; undefined gets this far as an element
    // of a list, since ownFields skips it as a member.
    if (value === null || ['string', 'number', 'boolean', 'object'].includes(typeof value)) return value;
    throw new TypeError(`A document cannot hold ${typeof value} values.`);
  }
  return ownFields(value as Fields);
}

export function ownFields(fields: Fields): Fields {
  const result: Record<string, unknown> = {};
  for (const name in fields) if (fields[name] !== undefined) result[checkName(name)] = ownValue(fields[name]);
  return Object.freeze(result);
}

const deepestField = 20;

/** The names in `a.b` or, where a name holds odd characters, in `` a.`b.c` ``. */
export function parseFieldPath(text: string): FieldPath {
  // The sticky flag makes each match begin where the last one ended, so matching stops at the
  // first piece that does not fit. The sum of the lengths then falls short of the text: `a..b`
  // matches only `a`, 1 of 4 characters. For `` a.`b.c` `` the pieces are 1 and 6 long, all 7
  // characters. An empty text has the right sum, 0, and needs the test for no names.
  const names = [...text.matchAll(/(?:^|\.)(?:`((?:[^`\\]|\\.)*)`|([^.`]+))/gsy)];
  if (
    !names.length ||
    names.length > deepestField ||
    names.reduce((length, [part]) => length + part.length, 0) !== text.length
  ) {
    throw new DatabaseError('INVALID_ARGUMENT', `${JSON.stringify(text)} is not the path of a field.`);
  }
  // Within backticks, a backslash makes the next character stand for itself.
  return names.map(([, quoted, plain]) => checkName(plain ?? quoted!.replace(/\\(.)/gs, '$1')));
}

export function isMap(value: unknown): value is Fields {
  return (
    typeof value === 'object' &&
    value !== null &&
    !Array.isArray(value) &&
    !(value instanceof Date || value instanceof Reference || value instanceof Opaque)
  );
}

/** What is no list counts as an empty one. */
export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

export function getField(fields: Fields, path: FieldPath): unknown {
  let map = fields;
  for (let depth = 0; ; depth++) {
    const name = path[depth]!;
    // Looks at own members only, or a field called `constructor` would be found in every map.
    const value = Object.hasOwn(map, name) ? map[name] : undefined;
    if (depth === path.length - 1) return value;
    // A path that leads through a text, a list or null finds nothing, just like one that leads
    // through a missing field.
    if (!isMap(value)) return undefined;
    map = value;
  }
}

/** A copy of the fields with another value at one path; undefined removes it. */
export function withField(fields: Fields, [name, ...rest]: FieldPath, value: unknown): Fields {
  const old = Object.hasOwn(fields, name!) ? fields[name!] : undefined;
  // Removing what is not there returns the same object, and creates no empty maps along the way.
  if (value === undefined && (old === undefined || (rest.length && !isMap(old)))) return fields;
  const copy = { ...fields };
  // When setting a value, anything on the way that is not a map is replaced by one: `a.b` set to 1
  // in { a: 3 } gives { a: { b: 1 } }.
  const fresh = rest.length ? withField(isMap(old) ? old : {}, rest, value) : value;
  // Happens only for the last name of a path. Removing `a.b` from { a: { b: 1 } } leaves an empty
  // map in `a`.
  if (fresh === undefined) delete copy[name!];
  else copy[name!] = fresh;
  return Object.freeze(copy);
}

/**
 * Added to 5 in kindOf, the position gives bytes 5 and places 7. The entry in the middle keeps 6
 * free for references.
 */
const order = ['bytesValue', 'reference', 'geoPointValue'];

/** Values of different kinds have a fixed order among each other. */
export function kindOf(value: unknown): number {
  // compareValues switches on these numbers, so both must change together.
  if (value === null) return 0;
  if (typeof value === 'boolean') return 1;
  if (typeof value === 'number') return 2;
  if (value instanceof Date) return 3;
  if (typeof value === 'string') return 4;
  if (value instanceof Opaque) return 5 + order.indexOf(value.type);
  if (value instanceof Reference) return 6;
  return Array.isArray(value) ? 8 : 9;
}

/** By code point, where JavaScript compares halves of the rarer characters. */
export function compareText(a: string, b: string): number {
  if (a === b) return 0;
  const length = Math.min(a.length, b.length);
  for (let i = 0; i < length; i++) {
    const [x, y] = [a.charCodeAt(i), b.charCodeAt(i)];
    if (x === y) continue;
    const isHalf = (unit: number) => unit >= 0xd800 && unit <= 0xdfff;
    // Halves belong to characters beyond U+FFFF, which come after all others. U+FF5E against
    // U+1F600 compares the units 0xff5e and 0xd83d: the second is smaller as a unit but a half, so
    // the result is -1.
    return isHalf(x) === isHalf(y) ? x - y : isHalf(x) ? 1 : -1;
  }
  return a.length - b.length;
}

/**
 * The first difference decides; if there is none, the shorter list comes first: [1, 2] before [1,
 * 2, 0].
 */
function compareLists(a: readonly unknown[], b: readonly unknown[]): number {
  for (let i = 0; i < a.length && i < b.length; i++) {
    const result = compareValues(a[i], b[i]);
    if (result) return result;
  }
  return a.length - b.length;
}

export function comparePaths(a: string, b: string): number {
  // Segment by segment, since a slash must not compete with other characters: as plain text `a!/1`
  // would come before `a/1`, but the segment `a` comes before `a!`.
  return compareLists(a.split('/'), b.split('/'));
}

export function compareValues(a: unknown, b: unknown): number {
  // Two nulls end here, so the switch needs no case for kind 0. So do two equal infinities, whose
  // difference would be NaN.
  if (a === b) return 0;
  const kind = kindOf(a);
  const difference = kind - kindOf(b);
  if (difference) return difference;
  switch (kind) {
    case 1:
      return Number(a) - Number(b);
    case 2: {
      const [x, y] = [a as number, b as number];
      // NaN equals itself and comes before all other numbers. A plain subtraction would return
      // NaN, which is no order.
      return Number.isNaN(x) ? (Number.isNaN(y) ? 0 : -1) : Number.isNaN(y) ? 1 : x - y;
    }
    case 3:
      return (a as Date).getTime() - (b as Date).getTime();
    case 4:
      return compareText(a as string, b as string);
    case 6:
      return comparePaths((a as Reference).path, (b as Reference).path);
    case 8:
      return compareLists(a as unknown[], b as unknown[]);
    case 9: {
      // Sorted by name and laid out flat, { b: 2, a: 1 } becomes ['a', 1, 'b', 2], so the order of
      // insertion does not matter and a name is compared before its value. Flattening goes one
      // level deep, so a list held as a value stays whole.
      const entries = (map: Fields) => Object.entries(map).sort(([x], [y]) => compareText(x, y));
      return compareLists(entries(a as Fields).flat(), entries(b as Fields).flat());
    }
    default:
      return compareText(JSON.stringify((a as Opaque).content), JSON.stringify((b as Opaque).content));
  }
}
