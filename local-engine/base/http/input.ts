import type { Context } from 'hono';
import { collapseText } from '../../../src/engine/migration/text';
import { wellFormedJson } from '../../../src/engine/wellFormedJson';
import { isUsableTime } from '../../../src/i18n/isUsableTime';
import { createNestingError, isTooDeep } from '../nesting';
import { ApiError, BadInput } from './apiError';

export type Fields = Record<string, unknown>;

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Returns a received or stored value as a record, or an empty record if it is something else. */
export const asFields = (value: unknown): Fields => (isRecord(value) ? value : {});

/** Returns the records of a list, or an empty list if the value is something else. */
export const asRecords = (value: unknown): Fields[] =>
  Array.isArray(value) ? value.filter(isRecord) : [];

/**
 * Returns a field as text, or an empty string if it is missing. Numbers are accepted too, because
 * models send them where a text is expected.
 */
export function getText(fields: Fields, name: string): string {
  const value = fields[name];
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
}

/** A short text may be a name, which must not consist of invisible characters alone. */
const isBlank = (text: string): boolean =>
  text.trim() === '' || (text.length <= 400 && collapseText(text) === '');

/**
 * Returns an argument of a tool call as it was written. Throws if the model has left it out: an
 * empty text in its place could overwrite a file.
 */
export function requireText(fields: Fields, name: string): string {
  const value = fields[name];
  if (typeof value === 'string' || typeof value === 'number') return String(value);
  throw new BadInput(name, 'is missing or not a text');
}

interface TextLimits {
  max?: number;
  /** Whether a text of spaces and control characters alone is accepted. */
  mayBeBlank?: boolean;
}

/**
 * The fields of a request body, each validated when it is read. A method with `optional` in its
 * name returns undefined for a missing field; null counts as missing.
 */
export class Input {
  constructor(
    readonly fields: Fields,
    protected readonly path = '',
  ) {}

  has(field: string): boolean {
    return this.fields[field] !== undefined;
  }

  isNull(field: string): boolean {
    return this.fields[field] === null;
  }

  text(field: string, limits: TextLimits = {}): string {
    return this.requireValue(field, this.optionalText(field, limits));
  }

  optionalText(field: string, { max = 400, mayBeBlank = false }: TextLimits = {}) {
    const value = this.find(field);
    if (value === undefined) return undefined;
    if (typeof value !== 'string') throw this.bad(field, 'must be a text');
    if (!mayBeBlank && isBlank(value)) throw this.bad(field, 'must not be empty');
    if (value.length <= max) return value;
    return this.correct(field, `must have at most ${max} characters`, value.slice(0, max));
  }

  flag(field: string): boolean {
    return this.requireValue(field, this.optionalFlag(field));
  }

  optionalFlag(field: string): boolean | undefined {
    const value = this.find(field);
    if (value === undefined) return undefined;
    if (typeof value !== 'boolean') throw this.bad(field, 'must be true or false');
    return value;
  }

  number(field: string, min = 0, max = Number.MAX_SAFE_INTEGER): number {
    return this.requireValue(field, this.optionalNumber(field, min, max));
  }

  optionalNumber(field: string, min = 0, max = Number.MAX_SAFE_INTEGER): number | undefined {
    const value = this.find(field);
    if (value === undefined) return undefined;
    if (typeof value !== 'number' || !Number.isFinite(value)) {
      throw this.bad(field, 'must be a number');
    }
    if (value >= min && value <= max) return value;
    return this.correct(
      field,
      `must be between ${min} and ${max}`,
      Math.min(Math.max(value, min), max),
    );
  }

  /** A point in time in milliseconds since 1970. */
  optionalTime(field: string): number | undefined {
    const value = this.optionalNumber(field, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY);
    if (value === undefined || isUsableTime(value)) return value;
    return this.correct(field, 'must be a time up to the year 9999', 0);
  }

  oneOf<Choice extends string>(field: string, choices: readonly Choice[]): Choice {
    return this.requireValue(field, this.optionalOneOf(field, choices));
  }

  optionalOneOf<Choice extends string>(field: string, choices: readonly Choice[]) {
    const value = this.find(field);
    if (value === undefined) return undefined;
    const choice = choices.find((one) => one === value);
    if (typeof value !== 'string') throw this.bad(field, 'must be a text');
    return choice ?? this.correct(field, `must be one of: ${choices.join(', ')}`, undefined);
  }

  record(field: string): Input {
    return this.requireValue(field, this.optionalRecord(field));
  }

  optionalRecord(field: string): Input | undefined {
    const value = this.find(field);
    if (value === undefined) return undefined;
    if (!isRecord(value)) throw this.bad(field, 'must be an object');
    return this.open(value, `${this.path}${field}.`);
  }

  records(field: string, max = 100): Input[] {
    return this.list(field, max).map((value, index) => {
      if (!isRecord(value)) throw this.bad(field, 'must contain only objects');
      return this.open(value, `${this.path}${field}.${index}.`);
    });
  }

  texts(field: string, max = 500): string[] {
    return this.list(field, max).map((value) => {
      if (typeof value !== 'string' || value.length > 400)
        throw this.bad(field, 'must contain only texts');
      return value;
    });
  }

  bad(field: string, problem: string): BadInput {
    return new BadInput(this.path + field, problem);
  }

  /** Returns the value of a field, or undefined if it is missing or null. */
  protected find(field: string): unknown {
    return this.fields[field] ?? undefined;
  }

  /** Returns the fields of an object inside this one. */
  protected open(fields: Fields, path: string): Input {
    return new Input(fields, path);
  }

  /**
   * Refuses a value that has the right type but is not possible. A subclass can use a valid one
   * in its place.
   */
  correct<Value>(field: string, problem: string, _valid: Value): Value {
    throw this.bad(field, problem);
  }

  protected list(field: string, max: number): unknown[] {
    const value = this.fields[field];
    if (!Array.isArray(value)) throw this.bad(field, 'must be a list');
    if (value.length > max) throw this.bad(field, `must have at most ${max} entries`);
    return value;
  }

  private requireValue<Value>(field: string, value: Value | undefined): Value {
    if (value === undefined) throw this.bad(field, 'is missing');
    return value;
  }
}

/**
 * The fields of something that its author cannot correct any more, such as a file or the call of
 * a tool: a value that is not possible is replaced by a valid one.
 */
export class CorrectingInput extends Input {
  override correct<Value>(field: string, _problem: string, valid: Value): Value {
    this.fields[field] = valid;
    return valid;
  }

  protected override open(fields: Fields, path: string): Input {
    return new CorrectingInput(fields, path);
  }
}

const MB = 1024 * 1024;

/** Parses a JSON body. An empty body counts as an empty object. */
export function parseInput(text: string): Input {
  if (text.trim() === '') return new Input({});
  let value: unknown;
  try {
    value = JSON.parse(wellFormedJson(text));
  } catch {
    throw new BadInput('body', 'is not JSON');
  }
  if (!isRecord(value)) throw new BadInput('body', 'must be a JSON object');
  if (isTooDeep(value)) throw createNestingError();
  return new Input(value);
}

/** Reads a JSON body of at most `max` bytes. */
export const readInput = async (c: Context, max = MB): Promise<Input> =>
  parseInput((await readBody(c, max)).toString('utf8'));

/**
 * How much of a refused body is still read. A browser that cannot finish sending reports a lost
 * connection instead of the response.
 */
const MAX_DRAINED_BYTES = 64 * 1024 * 1024;

export async function readBody(c: Context, max: number): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of c.req.raw.body ?? []) {
    size += piece.length;
    if (size <= max) pieces.push(piece);
    else if (size > MAX_DRAINED_BYTES) break;
  }
  if (size > max) {
    const most = max < MB ? `${max / 1024} KB` : `${Math.round(max / MB)} MB`;
    throw new ApiError(413, 'too_large', `This is too large to send: the limit is ${most}.`);
  }
  return Buffer.concat(pieces);
}

/** Reads a form with files, of at most `max` bytes. Returns null if the body is something else. */
export async function readForm(c: Context, max: number): Promise<FormData | null> {
  const body = new Uint8Array(await readBody(c, max));
  const headers = { 'content-type': c.req.header('content-type') ?? '' };
  return new Response(body, { headers }).formData().catch(() => null);
}

/**
 * Reads a whole number from the query string and limits it to 1 to `max`. Anything else gives the
 * fallback.
 */
export function queryNumber(c: Context, name: string, fallback: number, max: number): number {
  const value = Math.floor(Number(c.req.query(name) ?? fallback));
  return Number.isFinite(value) ? Math.min(Math.max(value, 1), max) : fallback;
}
