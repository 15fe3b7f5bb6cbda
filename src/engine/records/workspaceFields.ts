import { asCleanText, asRecord, collect, isNumber, nonEmptyText } from './coerce';

/** Members of the workspace records that may be missing: undefined counts as absent. */

/** A label for people. Never a name that goes back to the engine: cleaning may change words. */
export const optionalLabel = (value: unknown): string | undefined =>
  asCleanText(value) || undefined;

/** Ids, keys, paths, hosts and commands: exactly as sent. */
export const optionalId = (value: unknown): string | undefined => nonEmptyText(value) ?? undefined;

export const optionalNumber = (value: unknown): number | undefined =>
  isNumber(value) ? value : undefined;

/** Ids given as texts or as the records that bear them. */
export const idsOf = (list: unknown): string[] =>
  collect(list, (entry) => nonEmptyText(entry) ?? nonEmptyText(asRecord(entry).id));

const russianOrder = new Intl.Collator('ru');
export const byName = (a: { name: string }, b: { name: string }): number =>
  russianOrder.compare(a.name, b.name);
