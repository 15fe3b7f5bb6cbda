import { newId } from '../../base/ids';
import { createCardText } from '../../base/texts/translatableText';
import type { IdentifiedRequest } from '../../integrations/browser/backgroundRequests';
import { parseRequestBody } from '../../integrations/browser/requestBody';
import { getBrowserAccess } from '../../sharing/loan';
import type { CardRecord } from '../../wire';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import { findApprovalSource, requestApproval } from '../approvals/requestApproval';
import type { Answer, Turn } from '../turn/turn';
import { formatBrowserAction } from './browserActionTexts';
import { getSiteAllowKey } from './browserApprovals';
import { runBrowserStep } from './browserSteps';
import type { BuiltInTool } from './builtInTools';
import { formatArguments } from './formatArguments';
import { openPageDefaults } from './makeBrowserTool';

const name = 'agent_browser_send';

const PAGE_GAVE_UP =
  'The user agreed, but the page has not waited. Read the page again and do what you did before: the same is then sent at once.';

function formatRequest({ w }: Turn, request: IdentifiedRequest): string {
  const { host, pathname, search } = new URL(request.url);
  const sent = parseRequestBody(request.body || search.slice(1));
  const content = hideVaultValues(w, formatArguments(sent));
  return [`${host}${pathname}`, content].filter(Boolean).join('\n');
}

/** Asks the user to approve the requests that a page wants to send after a click of the bot. */
export function requestHeldApproval(turn: Turn): Answer | null {
  const { w, botId, threadId } = turn;
  if (getBrowserAccess(w, botId) !== 'act') {
    void w.browsers.find(botId)?.interceptor?.abort(threadId);
    return null;
  }
  const held = w.browsers.find(botId)?.interceptor?.takeForApproval(threadId) ?? [];
  const [first] = held;
  if (!first) return null;
  const card = {
    ...createCardText(
      w,
      { text: 'Send this to {site}?', values: { site: new URL(first.url).host } },
      held.map((request) => formatRequest(turn, request)).join('\n\n'),
    ),
    tool: name,
    allowKey: getSiteAllowKey({ url: first.from || first.url }),
    heldRequests: held.map(({ key }) => key),
  };
  const call = { id: newId(), name, input: {} };
  return { ...requestApproval(turn, '', { ...card, ownCall: true }), call };
}

const getRequestKeys = (card: CardRecord | undefined): string[] =>
  Array.isArray(card?.heldRequests) ? card.heldRequests.map(String) : [];

export const sendHeldTool: BuiltInTool = {
  ...openPageDefaults,
  // The engine calls this tool itself, so the model is only offered it once it occurs in the
  // conversation.
  offeredAfter: name,
  name,
  description:
    'Sends what a page is waiting to send. The user is asked automatically: do not call this.',
  parameters: {},
  required: [],
  describeStep: () => '',
  requestApproval: requestHeldApproval,
  run: (turn, _, agreed) =>
    runBrowserStep(turn, {
      keepsHeldRequests: true,
      describe: ({ url }) => formatBrowserAction(turn, name, url),
      async work({ interceptor }) {
        const keys = getRequestKeys(agreed);
        if (keys.length === 0) throw new Error('Nothing is waiting to be sent.');
        const isAllowed = findApprovalSource(turn, agreed?.allowKey ?? '') !== null;
        const isSent = await interceptor.release(turn.threadId, keys, isAllowed);
        if (!isSent) throw new Error(PAGE_GAVE_UP);
      },
    }),
};
