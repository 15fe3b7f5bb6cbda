import { generateText } from 'ai';
import { anySignal } from '../../base/anySignal';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { askHelperModel, hasHelperModel } from '../../integrations/models/helperModel';
import { modelSelectionOf } from '../../integrations/models/modelSelection';
import type { MessageRecord } from '../../wire';
import { publishBot } from '../../workspaces/bots/bots';
import { isLentModel } from '../../workspaces/bots/lentModelId';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { hasDefaultTitle } from '../../workspaces/threads/openNewThread';
import { readBranch } from '../../workspaces/threads/threadContext';
import { renameThread, requireThread } from '../../workspaces/threads/threads';
import { toSingleLine } from '../../workspaces/threads/toSingleLine';
import { createVaultMask, hideVaultValues } from '../../workspaces/vault/secrets';
import { generateWithBudget, WorkspaceBudget } from './budget';
import { openSelectedModel } from './selectedModel';
import { shorten } from './shorten';
import type { Turn } from './turn';
import { usesPracticeBot } from './turnResources';

const MAX_TITLE_LENGTH = 48;
const MAX_MESSAGE_LENGTH = 600;
const TIMEOUT = scaleTimeout(20_000);

const getFirstWords = (w: Workspace, text: string): string =>
  toSingleLine(hideVaultValues(w, text), MAX_TITLE_LENGTH);

function setTitle(w: Workspace, threadId: string, title: string): void {
  renameThread(w, threadId, title);
  publishBot(w, requireThread(w, threadId).botId, threadId);
}

/** Uses the beginning of the first message as the title of a thread without a name. */
export function setFirstTitle(w: Workspace, threadId: string, text: string): void {
  const { title, lastAt } = requireThread(w, threadId);
  if (lastAt !== 0 || !hasDefaultTitle(title)) return;
  const firstWords = getFirstWords(w, text);
  if (firstWords) setTitle(w, threadId, firstWords);
}

/**
 * Removes labels, quotation marks and punctuation that models add to a title. Returns an empty
 * string if the title is too long.
 */
export function parseTitle(answer: string): string {
  const [line = ''] = answer.trim().slice(0, 1000).split('\n');
  const title = line
    .replace(/^(title|заголовок|название)\s*:\s*/i, '')
    .replace(/^["'“„«*#\s]+|["'”“»*.\s]+$/g, '');
  return title.length > MAX_TITLE_LENGTH ? '' : title;
}

/**
 * Asks the helper model, a small and fast one. Without it, asks the model that has just answered.
 */
async function askForTitle(turn: Turn, prompt: string): Promise<string> {
  const { w } = turn;
  if (hasHelperModel(w)) return askHelperModel(w, { prompt, timeoutMs: TIMEOUT, turn });
  const { instanceId, model: id } = modelSelectionOf(turn);
  const choice = { instanceId, model: id };
  // A lent model is only used for answers.
  if (isLentModel(choice)) return '';
  const { model } = await openSelectedModel(w, choice);
  const abortSignal = anySignal(w.shutdownSignal, AbortSignal.timeout(TIMEOUT));
  const budget = new WorkspaceBudget(turn, { isUnattended: true });
  return generateWithBudget(budget, choice, prompt, () =>
    generateText({ model, prompt, abortSignal, maxRetries: 0 }),
  );
}

/** Generates a short title after the first answer, unless the user has named the thread. */
export async function generateTitle(turn: Turn): Promise<void> {
  const { w, threadId } = turn;
  const isNameless = (first: MessageRecord) => {
    const { title } = requireThread(w, threadId);
    return hasDefaultTitle(title) || title === getFirstWords(w, first.text);
  };
  const [question, ...others] = w.db
    .all<{ record: string }>(
      `SELECT record FROM messages WHERE threadId = ? AND record ->> 'role' = 'user'
        ORDER BY seq LIMIT 2`,
      threadId,
    )
    .map(({ record }): MessageRecord => JSON.parse(record));
  if (!question || others.length > 0 || !isNameless(question)) return;
  if (usesPracticeBot(turn)) return;
  const messages = readBranch(w, threadId).filter(({ kind }) => kind === 'text');
  const hide = createVaultMask(w);
  const lines = messages.map(
    ({ role, text }) =>
      `${role}: ${shorten(withoutAttachmentTags(hide(text)), MAX_MESSAGE_LENGTH)}`,
  );
  const prompt = `Give this conversation a title of two to five words, in its own language. Write nothing else.\n\n${lines.join('\n\n')}`;
  // If this fails, the thread keeps the beginning of its first message as title.
  const title = parseTitle(await askForTitle(turn, prompt).catch(() => ''));
  if (title && !w.shutdownSignal.aborted && isNameless(question)) setTitle(w, threadId, title);
}
