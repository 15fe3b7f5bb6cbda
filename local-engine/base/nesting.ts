import { Refusal } from './http/refusal';

/** SQL reads no JSON with more than 1,000 levels. What is stored stands in a record with some of its own. */
const MOST_LEVELS = 900;

const isNested = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** Goes level by level: a function that calls itself would end before such a value does. */
export function isTooDeep(value: unknown): boolean {
  let level = [value].filter(isNested);
  for (let depth = 0; level.length > 0; depth++) {
    if (depth === MOST_LEVELS) return true;
    level = level.flatMap((one) => Object.values(one).filter(isNested));
  }
  return false;
}

export const nestedTooDeeply = () =>
  new Refusal(400, 'nested_too_deeply', 'This is nested too deeply to be stored.');
