import { asCleanText, asRecord, collect, isNumber, nonEmptyText } from './coerce';

/**
 * For labels that are shown. Never for names that are sent back to the engine, because cleaning
 * may change them.
 */
export const optionalLabel = (value: unknown): string | undefined =>
  asCleanText(value) || undefined;

/** For ids, keys, paths, hosts and commands. They stay exactly as sent. */
export const optionalId = (value: unknown): string | undefined => nonEmptyText(value) ?? undefined;

export const optionalNumber = (value: unknown): number | undefined =>
  isNumber(value) ? value : undefined;

/** Accepts ids, or records that contain an id. */
export const collectIds = (list: unknown): string[] =>
  collect(list, (entry) => nonEmptyText(entry) ?? nonEmptyText(asRecord(entry).id));

const russianOrder = new Intl.Collator('ru');
export const byName = (a: { name: string }, b: { name: string }): number =>
  russianOrder.compare(a.name, b.name);
