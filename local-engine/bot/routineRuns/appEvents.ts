import { ApiError } from '../../base/http/apiError';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { findNewGithubItems, type SeenItems } from '../../integrations/github/githubEvents';
import { readSignIn } from '../../integrations/github/githubSignIn';
import { findNewMessages, type SeenMessages } from '../../integrations/mail/newMessages';
import { listMailboxes } from '../../integrations/mail/readMail';
import type { AppTrigger, PollResult } from '../../workspaces/routines/appTriggers';
import { listSecrets } from '../../workspaces/vault/secrets';

interface App {
  name: string;
  /** The names of the events that the app offers. The key is the id of the event. */
  events: Record<string, string>;
  /** The kind of vault entry that holds the credentials. */
  secretKind: 'mail' | 'github';
  /** What can be polled independently, such as each mailbox. Empty without a connection. */
  listAccounts: (w: Workspace) => string[];
  poll: (w: Workspace, event: string, accounts: string[], known: unknown) => Promise<PollResult>;
}

const isConnected = (w: Workspace, app: App): boolean => app.listAccounts(w).length > 0;

const apps: Record<string, App> = {
  email: {
    name: 'Email',
    events: { new_email: 'New email' },
    secretKind: 'mail',
    listAccounts: (w) => listMailboxes(w).map(({ address }) => address),
    poll: (w, _, accounts, known) =>
      findNewMessages(w, accounts, known as SeenMessages | undefined),
  },
  github: {
    name: 'GitHub',
    events: {
      notification: 'New notification',
      issue: 'New issue',
      pull_request: 'New pull request',
    },
    secretKind: 'github',
    listAccounts: (w) => (readSignIn(w).state === 'signed-in' ? ['GitHub'] : []),
    poll: (w, event, _, known) => findNewGithubItems(w, event, known as SeenItems | undefined),
  },
};

/**
 * Lists the events of connected apps that can start a bot, and the apps that could still be
 * connected.
 */
export function listAppEvents(w: Workspace) {
  const all = Object.entries(apps);
  const connected = all.filter(([, app]) => isConnected(w, app));
  const others = all.filter(([, app]) => !isConnected(w, app));
  return {
    apps: connected.map(([app, { name, events }]) => ({
      app,
      name: translate(w, name),
      events: Object.entries(events).map(([event, text]) => ({ event, name: translate(w, text) })),
    })),
    unavailable:
      connected.length > 0 ? '' : translate(w, 'Connect one of these under “Apps”, then choose.'),
    notConnected: others.map(([, { name }]) => ({ name: translate(w, name) })),
  };
}

type Source = Pick<AppTrigger, 'botId' | 'app' | 'event'>;

/**
 * Throws if the event does not exist, the app is not connected or the bot may not use its
 * credentials.
 */
export function requireAppEvent(w: Workspace, { botId, app: id, event }: Source): void {
  const app = apps[id];
  if (!app?.events[event]) throw new ApiError(400, 'no_such_event', 'There is no such event.');
  if (!isConnected(w, app)) {
    throw new ApiError(409, 'not_connected', translate(w, 'Connect this app first.'));
  }
  const isAllowed = listSecrets(w, app.secretKind).every(
    ({ bots }) => bots === 'all' || bots.includes(botId),
  );
  if (!isAllowed)
    throw new ApiError(403, 'app_closed', translate(w, 'This bot is not allowed to use the app.'));
}

export const listAccounts = (w: Workspace, { app }: Source): string[] =>
  apps[app]?.listAccounts(w) ?? [];

/**
 * Returns the events since the last poll, by default of all accounts. Without `known`, it only
 * records the current state.
 */
export async function pollApp(
  w: Workspace,
  source: Source,
  accounts = listAccounts(w, source),
  known?: unknown,
): Promise<PollResult> {
  const app = apps[source.app];
  try {
    requireAppEvent(w, source);
  } catch (error) {
    return { events: [], known, problem: (error as ApiError).message };
  }
  return (app as App).poll(w, source.event, accounts, known);
}

export const getEventName = (w: Workspace, { app, event }: Source): string =>
  translate(w, apps[app]?.events[event] ?? event);
