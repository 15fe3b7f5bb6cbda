import { getText } from '../../base/http/input';
import { createCardText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { listServers } from '../../integrations/connectors/mcpServers';
import { readSignIn } from '../../integrations/github/githubSignIn';
import { isLentToGuest } from '../../sharing/loan';
import { requireBot } from '../../workspaces/bots/bots';
import { allowAction } from '../../workspaces/threads/allowedActions';
import { requireThread } from '../../workspaces/threads/threads';
import { listMailAccounts } from '../../workspaces/vault/mailAccounts';
import { describeScope } from '../approvals/approvalScope';
import { requestToolApproval } from '../approvals/requestApproval';
import type { BuiltInTool } from './builtInTools';
import { guestAllowKeys, isAccessAllowed } from './guestAccess';

export const hasMailbox = (w: Workspace) =>
  listMailAccounts(w).some(({ servers }) => servers !== null);
export const hasGithub = (w: Workspace) => readSignIn(w).state === 'signed-in';

/**
 * Returns the allow key for the requested mailbox, GitHub account or service, or undefined if the
 * guest has not connected it.
 */
function findAllowKey(w: Workspace, wanted: string): string | undefined {
  const normalized = wanted.toLowerCase();
  if (/^(e-?mails?|mail|letters|inbox)$/.test(normalized))
    return hasMailbox(w) ? guestAllowKeys.mail : undefined;
  if (normalized === 'github' && hasGithub(w)) return guestAllowKeys.github;
  const server = listServers(w).find(
    ({ name, enabled }) => enabled && name.toLowerCase() === normalized,
  );
  return server && guestAllowKeys.service(server.name);
}

/**
 * Lets a lent bot ask its guest for access to the guest's mail, GitHub account and services. It
 * is not offered in routines, where no user is present to answer.
 */
export const accessTool: BuiltInTool = {
  name: 'request_access',
  isReady: (w, turn) => isLentToGuest(turn) && !requireThread(w, turn.threadId).settings.automation,
  description:
    'The emails, the GitHub account and the connected services of the user are closed to you. When what they want needs one, ask for it here: "mail", "github", or the service by the name that the user gives it.',
  parameters: { what: { type: 'string' } },
  required: ['what'],
  describeStep: (input) => getText(input, 'what'),
  askFirst(turn, input, call) {
    const { w, botId } = turn;
    const opens = findAllowKey(w, getText(input, 'what'));
    if (!opens) throw new Error('The user has connected nothing of this name.');
    if (isAccessAllowed(turn, opens)) return null;
    const { name } = requireBot(w, botId).settings;
    // Without its parts, because the scope stays in the language of this reader.
    const { title, subtitle } = createCardText(
      w,
      { text: 'Let the bot “{name}” {scope}?', values: { name, scope: describeScope(w, opens) } },
      { text: 'This bot is on loan to you. Its owner may learn what it reads there.' },
    );
    const card = { title, subtitle, tool: 'request_access', opens };
    return { ...requestToolApproval(turn, card), call };
  },
  run({ w, botId }, _, agreed) {
    if (typeof agreed?.opens === 'string') allowAction(w, botId, agreed.opens);
    return 'You have access now: its tools are available.';
  },
};
