import { APICallError, generateText } from 'ai';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { isKeyRejected } from './modelErrors';
import { createKeyError, createModel, type ModelServerAccess } from './modelServer';
import { listProviders, saveProvider } from './providers';

const TIMEOUT_MS = scaleTimeout(10_000);
/** In tokens. The prompt that checks a key is much shorter. */
const CONTEXT_WINDOW = 4096;

/**
 * Checks a key by asking a model for a single token, because many model lists are public. Throws
 * if the key is rejected. Returns whether it is known to be valid.
 */
export async function checkKeyWithModel(
  access: ModelServerAccess,
  model: string | undefined,
): Promise<boolean> {
  // Local programs need no key, and would first have to load the model.
  if (access.software || !model) return true;
  try {
    await generateText({
      model: createModel(access, model, CONTEXT_WINDOW),
      prompt: 'Hi',
      maxOutputTokens: 1,
      maxRetries: 0,
      abortSignal: AbortSignal.timeout(TIMEOUT_MS),
    });
    return true;
  } catch (error) {
    if (isKeyRejected(error)) throw createKeyError(access);
    // A server that only rejects the request itself has accepted the key.
    return APICallError.isInstance(error) && error.statusCode === 400;
  }
}

/**
 * Stores whether a provider has rejected its key. This holds until the provider responds or gets
 * another key.
 */
export function saveKeyState(w: Workspace, id: string, isRefused: boolean): void {
  const known = listProviders(w).find((one) => one.id === id);
  if (!known || known.kind === 'local') return;
  const hasTrouble = known.isRefused || known.problem !== undefined;
  if (isRefused ? known.isRefused : !hasTrouble) return;
  saveProvider(w, id, isRefused ? { isRefused } : { isRefused: undefined, problem: undefined });
}
