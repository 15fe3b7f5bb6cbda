import { ApiError } from './http/apiError';

/**
 * SQLite reads at most 1,000 levels of JSON. A value is stored inside a record, which adds some.
 */
const MAX_DEPTH = 900;

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/**
 * Returns whether a value is nested too deeply to be stored. The check works level by level,
 * because recursion could overflow the stack.
 */
export function isTooDeep(value: unknown): boolean {
  let level = [value].filter(isObject);
  for (let depth = 0; level.length > 0; depth++) {
    if (depth === MAX_DEPTH) return true;
    level = level.flatMap((one) => Object.values(one).filter(isObject));
  }
  return false;
}

export const createNestingError = () =>
  new ApiError(400, 'nested_too_deeply', 'This is nested too deeply to store.');
