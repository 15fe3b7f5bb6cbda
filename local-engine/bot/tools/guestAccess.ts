import type { Workspace } from '../../context';
import { getPermissionKey } from '../../integrations/connectors/mcpServers';
import type { BotThread } from '../../integrations/models/modelSelection';
import { getHostedPlace, isLentToGuest } from '../../sharing/loan';
import { type BotInThread, listResponsibleBots } from '../../workspaces/bots/delegatedJobs';
import { allowAction, isActionAllowed } from '../../workspaces/threads/allowedActions';
import {
  allowSecretForBot,
  canUseSecret,
  requireSecret,
  type StoredSecret,
} from '../../workspaces/vault/secrets';

/**
 * Which tools a lent bot may use in the workspace of its guest. The lender writes the bot's
 * instructions and often runs its model, so the lender could read everything that the tools
 * return. `own` tools only use data of the bot itself, or ask the guest each time. `mail` and
 * `github` tools are available once the guest has allowed them for this bot. `closed` tools are
 * never available, because they reveal other data of the workspace or give work to bots that know
 * it.
 */
const toolRules = {
  session_search: 'own',
  read_chat: 'own',
  skill: 'own',
  read_file: 'own',
  write_file: 'own',
  attach_file: 'own',
  trigger: 'own',
  remove_automation: 'own',
  show_widget: 'own',
  request_credential: 'own',
  request_access: 'own',
  memory_update: 'own',
  memory_read: 'own',
  tidy_chat: 'own',
  data_describe: 'own',
  data_load: 'own',
  data_sql: 'own',
  data_show: 'own',
  data_export: 'own',
  agent_browser_open: 'own',
  agent_browser_snapshot: 'own',
  agent_browser_click: 'own',
  agent_browser_type: 'own',
  agent_browser_form: 'own',
  agent_browser_select: 'own',
  agent_browser_press: 'own',
  agent_browser_upload: 'own',
  agent_browser_dialog: 'own',
  agent_browser_navigate: 'own',
  agent_browser_tabs: 'own',
  agent_browser_screenshot: 'own',
  fill_login: 'own',
  request_sign_in: 'own',
  generate_image: 'own',
  generate_video: 'own',
  generate_speech: 'own',
  read_mail: 'mail',
  github_read: 'github',
  github_change: 'github',
  list_bots: 'closed',
  coordinate_bots: 'closed',
  propose_team_setup: 'closed',
  propose_team_memory: 'closed',
} as const;

type ToolRule = (typeof toolRules)[keyof typeof toolRules];

export const guestToolRules: Record<string, ToolRule | undefined> = toolRules;

/**
 * The allow keys of a guest's permissions. The guest sees them in the list of what the bot may
 * do.
 */
export const guestAllowKeys = {
  mail: 'home:mail',
  github: 'home:github',
  service: (name: string) => getPermissionKey(name, '*'),
  login: (id: string) => `login:${id}`,
};

export const isAccessAllowed = ({ w, botId, threadId }: BotThread, key: string): boolean =>
  isActionAllowed(w, botId, key, threadId);

/**
 * Returns whether a bot may use a built-in tool in this workspace. Tools without a rule are
 * closed to lent bots.
 */
export function canUseTool(scope: BotThread, name: string): boolean {
  if (!isLentToGuest(scope)) return true;
  const rule = guestToolRules[name];
  if (rule === 'mail' || rule === 'github') return isAccessAllowed(scope, guestAllowKeys[rule]);
  return rule === 'own';
}

/**
 * The built-in tools that a bot may use in rooms and demos. Only tools whose results the people
 * there can see are included, so routines are not.
 */
const hostedTools = {
  room: ['memory_read', 'propose_team_memory'],
  demo: [] as string[],
};

/** Returns whether a built-in tool is open to a bot in the place where it works. */
export function isToolOpen(scope: BotThread, name: string): boolean {
  const place = getHostedPlace(scope);
  return place ? hostedTools[place].includes(name) : canUseTool(scope, name);
}

/**
 * Returns whether a bot may use a service of this workspace, or one of its tools. A permanently
 * allowed tool is available even if the service is not.
 */
export const canUseService = (scope: BotThread, server: string, tool?: string): boolean =>
  !isLentToGuest(scope) ||
  isAccessAllowed(scope, guestAllowKeys.service(server)) ||
  (tool !== undefined && isAccessAllowed(scope, getPermissionKey(server, tool)));

/**
 * Returns whether a bot may use a login, and those that have given it the task may too. A login that
 * is shared with all bots is not shared with lent ones. They need the guest's permission.
 */
export const canUseLogin = (scope: BotThread, login: StoredSecret): boolean =>
  listResponsibleBots(scope.w, scope)
    .map((one) => ({ w: scope.w, ...one }))
    .every((one) =>
      login.bots === 'all' && isLentToGuest(one)
        ? isAccessAllowed(one, guestAllowKeys.login(login.id))
        : canUseSecret(login, one.botId),
    );

/** Lets a bot use a saved login after the user has allowed it, and those that it works for. */
export function allowLogin(w: Workspace, scope: BotInThread, id: string): void {
  const isForAll = requireSecret(w, 'login', id).bots === 'all';
  for (const { botId } of listResponsibleBots(w, scope)) {
    if (isForAll && isLentToGuest({ w, botId })) allowAction(w, botId, guestAllowKeys.login(id));
    else allowSecretForBot(w, 'login', id, botId);
  }
}
