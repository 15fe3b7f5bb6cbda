import { SECRET_MASK } from '../../src/engine/maskUrlSecrets';
import { type Mask, toMask } from '../base/createMask';
import type { Workspace } from '../context';
import type { ToolResult } from '../integrations/connectors/toolResult';
import { createVaultMask } from '../workspaces/vault/secrets';
import { PRIVATE } from './guestFileRules';
import { isPrivateFile } from './searchFile';
import { hasSecrets } from './secretFiles';

/** Hides the paragraphs with keys, or the whole text if a key has several. */
function hideKeys(text: string): string {
  if (!hasSecrets(text)) return text;
  const shown = text
    .split(/(\n\r?\n)/)
    .map((paragraph) => (hasSecrets(paragraph) ? SECRET_MASK : paragraph))
    .join('');
  return hasSecrets(shown) ? SECRET_MASK : shown;
}

function refuseKeys(text: string): string {
  if (hasSecrets(text)) throw new Error(PRIVATE);
  return text;
}

/**
 * Guests can write on a lent computer and read it again. If short passwords were hidden there, a list of
 * guesses would show them which one is right.
 */
const MIN_UNGUESSABLE_LENGTH = 14;

/**
 * Returns a function for everything of the owner that a guest or their bot gets. It hides the values of the
 * owner's vault, and keys. A text from the owner's computer with keys is refused, as its file is.
 */
export function createLentMask(owner: Workspace, source: 'bot' | 'computer'): Mask {
  const isOfBot = source === 'bot';
  const hideValues = createVaultMask(owner, isOfBot ? undefined : MIN_UNGUESSABLE_LENGTH);
  const closeKeys = isOfBot ? hideKeys : refuseKeys;
  return toMask((text) => closeKeys(hideValues(text)));
}

/** Returns what a guest gets of the result of a lent program. Throws if it contains keys. */
export async function hideInResult(owner: Workspace, result: ToolResult): Promise<ToolResult> {
  const hideValues = createVaultMask(owner, MIN_UNGUESSABLE_LENGTH);
  for (const { content } of result.files)
    if (await isPrivateFile(content, hideValues)) throw new Error(PRIVATE);
  const hide = createLentMask(owner, 'computer');
  const files = result.files.map((file) => ({ ...file, name: hide(file.name) }));
  return { text: hide(result.text), files };
}

/** Returns the error of a lent program as a guest gets it: it can contain a part of a file. */
export function hideInError(owner: Workspace, error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  const message = createLentMask(owner, 'computer')(error.message);
  return message === error.message ? error : new Error(message);
}
