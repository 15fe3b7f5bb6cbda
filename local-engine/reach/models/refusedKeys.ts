import { APICallError, generateText } from 'ai';
import { patient } from '../../base/patience';
import type { Workspace } from '../../context';
import { isKeyRefused } from './failures';
import { type Access, keyRefused, openModel } from './modelServer';
import { listProviders, store } from './providers';

const ANSWER_WITHIN = patient(10_000);
/** More than the question takes. */
const ROOM = 4096;

/**
 * Asks a model for a single word, since many servers show their list to everybody. Throws when the
 * key is refused, and gives whether it is known to be taken.
 */
export async function tryModel(access: Access, model: string | undefined): Promise<boolean> {
  // Programs on a home computer know no keys, and would first load the model.
  if (access.software || !model) return true;
  try {
    await generateText({
      model: openModel(access, model, ROOM),
      prompt: 'Hi',
      maxOutputTokens: 1,
      maxRetries: 0,
      abortSignal: AbortSignal.timeout(ANSWER_WITHIN),
    });
    return true;
  } catch (error) {
    if (isKeyRefused(error)) throw keyRefused(access);
    // Who dislikes something in the question has let the key pass.
    return APICallError.isInstance(error) && error.statusCode === 400;
  }
}

/** Remembers whether a place has refused its key, until it answers or gets another one. */
export function noteKey(w: Workspace, id: string, isRefused: boolean): void {
  const known = listProviders(w).find((one) => one.id === id);
  if (!known || known.kind === 'local') return;
  const hasTrouble = known.isRefused || known.problem !== undefined;
  if (isRefused ? known.isRefused : !hasTrouble) return;
  store(w, id, isRefused ? { isRefused } : { isRefused: undefined, problem: undefined });
}
