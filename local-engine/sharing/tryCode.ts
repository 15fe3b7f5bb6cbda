import { Refusal } from '../base/http/refusal';
import type { Workspace } from '../context';
import { SharingRefusal } from './refusals';

/** Lets somebody try a code, and counts those that nobody has given out. */
export function tryCode<Result>(
  { tries, person }: Workspace,
  work: () => Result,
  sender = person,
): Result {
  try {
    tries.needLeft('sender', sender);
  } catch (error) {
    throw error instanceof Refusal ? new SharingRefusal('ERR_RATE_LIMITED') : error;
  }
  try {
    return work();
  } catch (error) {
    const isGuess = error instanceof SharingRefusal && error.code === 'ERR_INVITE_NOT_FOUND';
    if (isGuess) tries.note('sender', sender);
    throw error;
  }
}
