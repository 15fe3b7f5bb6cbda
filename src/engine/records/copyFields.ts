import { asCleanText, isNonBlankText, isNumber, type RawRecord } from './coerce';

type Optional<Name extends string, Value> = { [Key in Name]?: Value };

/**
 * These functions copy fields from the engine's data if their names stay the same. Invalid values
 * are left out.
 */
const copyWith =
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

/** For ids and keys: texts that are not empty, exactly as sent. */
export const copyIds = copyWith((value) =>
  typeof value === 'string' && value !== '' ? value : undefined,
);

/** For paths, URLs, commands and versions: texts that are not blank, exactly as sent. */
export const copySentTexts = copyWith((value) => (isNonBlankText(value) ? value : undefined));

/** For texts that are shown: cleaned up, and left out if nothing remains. */
export const copyTexts = copyWith((value) => asCleanText(value) || undefined);

/** For flags that are either true or absent. */
export const copyFlags = copyWith((value) => (value === true ? true : undefined));

export const copyBooleans = copyWith((value) => (typeof value === 'boolean' ? value : undefined));

export const copyNumbers = copyWith((value) => (isNumber(value) ? value : undefined));

type DefinedFields<T> = { [Name in keyof T]?: Exclude<T[Name], undefined> };

/** The result can be spread over older data without replacing values by undefined. */
export const omitUndefined = <T extends object>(fields: T): DefinedFields<T> =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value !== undefined),
  ) as DefinedFields<T>;
