import { asCleanText, isFilledText, isNumber, type RawRecord } from './coerce';

type Optional<Name extends string, Value> = { [Key in Name]?: Value };

/**
 * Each of these copies members that keep their name from what the engine sent. A member that does
 * not count stays absent.
 */
const takeWith =
  <Value>(pick: (value: unknown) => Value | undefined) =>
  <Name extends string>(
    target: Optional<NoInfer<Name>, Value>,
    source: RawRecord,
    names: readonly Name[],
  ): void => {
    for (const name of names) {
      const value = pick(source[name]);
      if (value !== undefined) target[name] = value;
    }
  };

/** Ids and keys: texts of at least one character, exactly as sent. */
export const takeIds = takeWith((value) =>
  typeof value === 'string' && value !== '' ? value : undefined,
);

/** Paths, addresses, commands and versions: as sent, unless blank. */
export const takeSentTexts = takeWith((value) => (isFilledText(value) ? value : undefined));

/** Texts to read: cleaned, unless nothing is left. */
export const takeTexts = takeWith((value) => asCleanText(value) || undefined);

/** Flags that exist only when set. */
export const takeFlags = takeWith((value) => (value === true ? true : undefined));

export const takeBooleans = takeWith((value) => (typeof value === 'boolean' ? value : undefined));

export const takeNumbers = takeWith((value) => (isNumber(value) ? value : undefined));

type Given<T> = { [Name in keyof T]?: Exclude<T[Name], undefined> };

/** Only what is known, so that it can be laid over something older. */
export const known = <T extends object>(fields: T): Given<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Given<T>;
