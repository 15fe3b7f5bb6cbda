import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { listSshServers } from '../../integrations/computers/sshServers';
import { formatToolName } from '../../integrations/connectors/toolNames';
import type { CardRecord } from '../../wire';
import { findBot } from '../../workspaces/bots/bots';
import { listResponsibleBots } from '../../workspaces/bots/delegatedJobs';
import {
  allowAction,
  isActionAllowed,
  listAllowedActions,
} from '../../workspaces/threads/allowedActions';
import { changeMessage, requireMessage } from '../../workspaces/threads/messages';
import {
  alreadyDecided,
  listOpenRequests,
  type UserRequest,
} from '../../workspaces/threads/userRequests';
import { listSecrets } from '../../workspaces/vault/secrets';

const scopeTexts: Record<string, string> = {
  'trigger:create': 'set up any automation',
  'trigger:change': 'change any automation',
  'trigger:remove': 'remove any automation',
  'bot:create': 'create any bot',
  'home:mail': 'read your email',
  'home:github': 'use your GitHub account',
  generate_image: 'create pictures that cost money',
  generate_video: 'create videos that cost money',
};

function describeServerScope(w: Workspace, id: string, tool: string): string {
  const server = listSshServers(w).find((one) => one.id === id)?.label;
  if (!server) return translate(w, 'work on a server that no longer exists');
  const text = tool === 'bash' ? 'run any command on {server}' : 'write any file on {server}';
  return translate(w, text, { server });
}

const siteOfLogin = (w: Workspace, id: string): string =>
  listSecrets(w, 'login').find((login) => login.id === id)?.site ?? '…';

const browserScopes: Record<string, string> = {
  open: 'open entries and menus on {site}',
  press: 'press “{label}” on {site} again',
  write: 'write on {site}',
};

function describeBrowserScope(w: Workspace, target: string, rest: string[]): string {
  const [place = '', ...words] = rest;
  const text = browserScopes[target];
  // Permissions of earlier versions name only a host, which can have a port.
  if (!text || (target !== 'open' && words.length === 0)) {
    const site = [target, ...rest].join(':');
    return translate(w, 'press, type and send anything on {site}', { site });
  }
  const [label = ''] = words.join(':').split('\n');
  return translate(w, text, { site: decodeURIComponent(place), label: label || '…' });
}

/**
 * Describes everything that an allow key permits. Such a key names an action that the user has
 * allowed permanently, which can cover more than the single action on the approval card.
 */
export function describeScope(w: Workspace, allowKey: string): string {
  const [kind, target = '', ...rest] = allowKey.split(':');
  const tool = rest.join(':');
  switch (kind) {
    case 'browser':
      return describeBrowserScope(w, target, rest);
    case 'address':
      return translate(w, 'open {site} with anything in the link', {
        site: allowKey.slice('address:'.length),
      });
    case 'login':
      return translate(w, 'sign in to {site}', { site: siteOfLogin(w, target) });
    case 'task':
      return translate(w, 'give any task to “{name}”', {
        name: findBot(w, target)?.settings.name ?? '…',
      });
    case 'mcp':
      if (tool === '*') return translate(w, 'use {service}', { service: target });
      return translate(w, 'use “{tool}” in {service} for anything', {
        tool: formatToolName(tool),
        service: target,
      });
    case 'server':
      return describeServerScope(w, target, tool);
    default:
      return translate(w, scopeTexts[allowKey] ?? allowKey);
  }
}

/** Describes what a lasting answer to a card permits, and to which other bots. */
export function describeCardScope(w: Workspace, allowKey: string, { alsoFor }: CardRecord): string {
  const scope = describeScope(w, allowKey);
  const names = (alsoFor ?? []).flatMap((id) => findBot(w, id)?.settings.name ?? []).join(', ');
  return names ? translate(w, '{scope} (and so may {names})', { scope, names }) : scope;
}

/** Lists the actions that a bot may do without asking, each with a readable description. */
export const describeAllowedActions = (w: Workspace, botId: string) =>
  listAllowedActions(w, botId).map((one) => ({ ...one, scope: describeScope(w, one.allowKey) }));

const approvalTexts = {
  once: 'Allow once',
  here: 'Allow in this chat ({scope})',
  always: 'Allow always ({scope})',
};

/**
 * Returns the fields that show on an approved card for how long the user has allowed the action.
 * Without an allow key the action could only be allowed once, so there is no text.
 */
export const describeApproval = (
  w: Workspace,
  { allowKey }: CardRecord,
  allowedFor: keyof typeof approvalTexts,
) => ({
  allowedFor,
  answeredText:
    allowKey && translate(w, approvalTexts[allowedFor], { scope: describeScope(w, allowKey) }),
});

/** Returns the open cards of a bot in a conversation that ask for the same. */
export const listPendingCards = (
  w: Workspace,
  { botId, threadId }: Pick<UserRequest, 'botId' | 'threadId'>,
  asksForSame: (card: CardRecord) => boolean,
): UserRequest[] =>
  listOpenRequests(w, threadId).filter((request) => {
    const { card } = requireMessage(w, threadId, request.messageId);
    return request.botId === botId && card !== undefined && asksForSame(card);
  });

/**
 * Marks the open cards that ask for an action with the bots to which "always" has just permitted
 * it, or removes the mark. Such a card takes the permanent permission back if the user then denies
 * it.
 */
export function markPendingCards(
  w: Workspace,
  place: Pick<UserRequest, 'botId' | 'threadId'>,
  allowKey: string,
  newlyAllowed: string[] | null,
): number {
  const pending = listPendingCards(w, place, (card) => card.allowKey === allowKey);
  for (const { threadId, messageId } of pending) {
    changeMessage(w, threadId, messageId, ({ card }) => ({
      card: card && {
        ...card,
        allowedFor: newlyAllowed ? 'always' : undefined,
        newlyAllowed: newlyAllowed?.concat(card.newlyAllowed ?? []),
      },
    }));
  }
  return pending.length;
}

/**
 * Permanently allows the action of an open approval card. The card itself is still open, and the
 * user may deny it. If several cards ask for the action, the first answer shows which one was meant.
 */
export function allowPendingAction(
  w: Workspace,
  botId: string,
  threadId: string,
  allowKey: string,
): void {
  const lacking = listResponsibleBots(w, { botId, threadId })
    .map((one) => one.botId)
    .filter((id) => !isActionAllowed(w, id, allowKey, ''));
  if (markPendingCards(w, { botId, threadId }, allowKey, lacking) === 0) throw alreadyDecided();
  for (const id of lacking) allowAction(w, id, allowKey);
}
