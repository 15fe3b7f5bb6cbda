import { decodeUrlPart } from '../../../src/engine/decodeUrlPart';
import { newId } from '../../base/ids';
import { createCardText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { parseRequestBody } from '../../integrations/browser/requestBody';
import type { HeldRequest } from '../../integrations/browser/requestGate';
import { getBrowserAccess } from '../../sharing/loan';
import type { CardRecord } from '../../wire';
import { publishBot } from '../../workspaces/bots/bots';
import { announceEnd } from '../../workspaces/routines/postReminder';
import { addMessage } from '../../workspaces/threads/messages';
import { createVaultMask } from '../../workspaces/vault/secrets';
import { findApprovalSource, requestApproval } from '../approvals/requestApproval';
import { reopenRun } from '../routineRuns/routineScheduler';
import type { Answer, Turn } from '../turn/turn';
import { formatBrowserAction } from './browserActionTexts';
import { getSiteAllowKey } from './browserApprovals';
import { runBrowserStep } from './browserSteps';
import type { BuiltInTool } from './builtInTools';
import { formatArguments, formatField } from './formatArguments';
import { openPageDefaults } from './makeBrowserTool';

type ThreadScope = Pick<Turn, 'w' | 'botId' | 'threadId'>;

const name = 'agent_browser_send';

const PAGE_GAVE_UP =
  'The user agreed, but the page has not waited. Read the page again and do what you did before: the same is then sent at once.';

/**
 * More than anybody reads. The limits keep pictures and other data that pages send as text out of
 * the conversation.
 */
const limits = { values: 1000, text: 200_000 };

/** Shortens only huge requests. All values get the same space, so that none hides the others. */
function shortenValues(values: string[]): string[] {
  const shown = values.slice(0, limits.values);
  const maxLength = Math.floor(limits.text / shown.length);
  const texts = shown.map((text) =>
    text.length > maxLength ? `${text.slice(0, maxLength)} … (+${text.length - maxLength})` : text,
  );
  const more = values.length - shown.length;
  return more > 0 ? [...texts, `… (+${more})`] : texts;
}

/** Returns the address of a request, and a line for each value in its query and its body. */
function describeRequest({ w, botId }: ThreadScope, request: HeldRequest): string[] {
  const { host, pathname, search } = new URL(request.url);
  const typedTexts = w.browsers.find(botId)?.typedTexts;
  let checkedCount = 0;
  const isTyped = (value: string) => {
    checkedCount += 1;
    return checkedCount <= limits.values && typedTexts?.has(value) === true;
  };
  const hide = createVaultMask(w);
  const values = [search.slice(1), request.body].flatMap((text) =>
    formatArguments(parseRequestBody(hide(text), isTyped)),
  );
  const address = formatField('', hide(`${host}${decodeUrlPart(pathname)}`));
  return [address, ...shortenValues(values)];
}

/** Asks the user to approve the requests that a page wants to send after a click of the bot. */
export function requestHeldApproval(scope: ThreadScope): Answer | null {
  const { w, botId, threadId } = scope;
  if (getBrowserAccess(w, botId) !== 'act') {
    w.browsers.find(botId)?.gate.refuse(threadId);
    return null;
  }
  const held = w.browsers.find(botId)?.gate.takeForApproval(threadId) ?? [];
  const [first] = held;
  if (!first) return null;
  const card = {
    ...createCardText(
      w,
      { text: 'Send this to {site}?', values: { site: new URL(first.url).host } },
      ...held.flatMap((request, index) => [
        ...(index > 0 ? [''] : []),
        ...describeRequest(scope, request),
      ]),
    ),
    tool: name,
    allowKey: getSiteAllowKey({ url: first.from || first.url }),
    heldRequests: held.map(({ key }) => key),
  };
  const call = { id: newId(), name, input: {} };
  return { ...requestApproval(scope, '', { ...card, ownCall: true }), call };
}

/**
 * Asks the user about requests that a page sends after the bot's last word. While a turn is
 * running, it asks itself.
 */
export async function askAfterTurn(w: Workspace, botId: string, threadId: string): Promise<void> {
  const gate = w.browsers.find(botId)?.gate;
  if (w.turns.get(threadId) || !gate?.hasNewlyHeld(threadId)) return;
  const turn = w.db.first<{ id: string; state: string }>(
    'SELECT id, state FROM turns WHERE threadId = ? AND botId = ? ORDER BY rowid DESC LIMIT 1',
    threadId,
    botId,
  );
  if (!turn || turn.state === 'stopped') return gate.refuse(threadId);
  const question = requestHeldApproval({ w, botId, threadId });
  if (!question) return;
  const { beforeStore, text, call } = question;
  const store = () => {
    const parts = { text, call, ...beforeStore?.() };
    const asked = addMessage(w, threadId, { role: 'bot', turnId: turn.id, ...parts });
    reopenRun(w, threadId);
    announceEnd(w, botId, threadId, asked);
    publishBot(w, botId, threadId);
  };
  await w.db.retryUntilStored(() => w.db.transaction(store));
}

const getRequestKeys = (card: CardRecord | undefined): string[] =>
  Array.isArray(card?.heldRequests) ? card.heldRequests.map(String) : [];

export const sendHeldTool: BuiltInTool = {
  ...openPageDefaults,
  // The engine calls this tool itself, so the model is only offered it once it occurs in the
  // conversation.
  offeredAfter: name,
  name,
  isLasting: () => true,
  description:
    'Sends what a page is waiting to send. The user is asked automatically: do not call this.',
  parameters: {},
  required: [],
  describeStep: () => '',
  askFirst: requestHeldApproval,
  run: (turn, _, agreed) =>
    runBrowserStep(turn, {
      keepsHeldRequests: true,
      describe: ({ url }) => formatBrowserAction(turn, name, url),
      async work({ active, gate }) {
        const { threadId } = turn;
        const keys = getRequestKeys(agreed);
        if (keys.length === 0) throw new Error('Nothing is waiting to be sent.');
        const isAllowed = findApprovalSource(turn, agreed?.allowKey ?? '') !== null;
        // What follows from it needs no more questions on a site that is always allowed.
        const deed = { threadId, kind: 'look', control: '', isAgreed: true } as const;
        if (isAllowed) gate.onDeed(active.page, deed);
        const isSent = await gate.release(threadId, keys);
        if (!isSent) throw new Error(PAGE_GAVE_UP);
      },
    }),
};
