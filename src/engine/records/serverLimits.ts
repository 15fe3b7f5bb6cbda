/*
 * Builds a full set of limits from the engine's response, starting from the defaults and
 * overwriting each one that has a usable value. The names left at their default are returned in
 * `defaulted`.
 */
import { asRecord, hasFields } from './coerce';
import type { ServerLimits, ServerLimitValues } from './providerTypes';
import { SERVER_LIMIT_DEFAULTS } from './serverLimitDefaults';

const limitNames = Object.keys(SERVER_LIMIT_DEFAULTS) as (keyof ServerLimitValues)[];

function readCount(value: unknown): number | undefined {
  // Text made of digits counts as a number: " 25 " gives 25. "2.5", 0 and values beyond the safe
  // integer range give undefined.
  const count = typeof value === 'string' && /^\s*\d+\s*$/.test(value) ? Number(value) : value;
  return Number.isSafeInteger(count) && (count as number) >= 1 ? (count as number) : undefined;
}

export function normalizeServerLimits(response: unknown): ServerLimits | undefined {
  const raw = asRecord(response);
  const source = hasFields(raw.limits) ? raw.limits : raw;
  // A null value passes this check and ends up in `defaulted`.
  if (!limitNames.some((name) => source[name] !== undefined)) return undefined;
  const limits: ServerLimits = { config: { ...SERVER_LIMIT_DEFAULTS }, defaulted: [] };
  for (const name of limitNames) {
    const sent = source[name];
    if (name === 'excludeArchivedBots') {
      if (typeof sent === 'boolean') limits.config[name] = sent;
      else limits.defaulted.push(name);
      continue;
    }
    const count = readCount(sent);
    if (count === undefined) limits.defaulted.push(name);
    else limits.config[name] = count;
  }
  return limits;
}

/** For engines that send no limits. */
export const defaultServerLimits = (): ServerLimits => ({
  config: { ...SERVER_LIMIT_DEFAULTS },
  defaulted: [...limitNames],
});
