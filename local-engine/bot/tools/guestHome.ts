import type { Workspace } from '../../context';
import { findSecret, mayUse, type StoredSecret, shareSecret } from '../../homes/safe/secrets';
import { allow, isAllowed } from '../../homes/threads/decisions';
import { allowKeyOf } from '../../reach/connectors/servers';
import type { Place } from '../../reach/models/selection';
import { isAtGuest } from '../../sharing/loan';

/**
 * Whoever lends a bot writes its instructions, and often runs the model that reads what its tools
 * bring. So at its guest's it has its own conversations, notes, tables and files, and nothing else of
 * that home until the guest has said yes for this very bot.
 *
 * - `own`: touches only what belongs to the bot, or what the guest decides about at that moment
 * - `mail`, `github`: open with the yes of the guest
 * - `closed`: shows more of the home, or hands work to bots that know it
 */
const answers = {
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
  agent_browser_select: 'own',
  agent_browser_press: 'own',
  agent_browser_upload: 'own',
  agent_browser_dialog: 'own',
  agent_browser_navigate: 'own',
  agent_browser_tabs: 'own',
  agent_browser_screenshot: 'own',
  agent_browser_send: 'own',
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

type Answer = (typeof answers)[keyof typeof answers];

export const answersAtGuest: Record<string, Answer | undefined> = answers;

/** Under which name the yes of a guest is kept; they find it among what the bot may do. */
export const openKeys = {
  mail: 'home:mail',
  github: 'home:github',
  service: (name: string) => allowKeyOf(name, '*'),
  login: (id: string) => `login:${id}`,
};

export const isOpened = ({ w, botId, threadId }: Place, key: string): boolean =>
  isAllowed(w, botId, key, threadId);

/** Whether a bot may use a tool of its own where it is. One without an answer is closed to guests' bots. */
export function isOpenTool(place: Place, name: string): boolean {
  if (!isAtGuest(place)) return true;
  const answer = answersAtGuest[name];
  if (answer === 'mail' || answer === 'github') return isOpened(place, openKeys[answer]);
  return answer === 'own';
}

/** The same for a service of that home, or one of its tools: those that the guest has allowed for good
 * are open too. */
export const isOpenService = (place: Place, server: string, tool?: string): boolean =>
  !isAtGuest(place) ||
  isOpened(place, openKeys.service(server)) ||
  (tool !== undefined && isOpened(place, allowKeyOf(server, tool)));

/** A login for all bots is meant for those of the home. */
export const isOpenLogin = (place: Place, login: StoredSecret): boolean =>
  login.bots === 'all' && isAtGuest(place)
    ? isOpened(place, openKeys.login(login.id))
    : mayUse(login, place.botId);

/** Lets a bot use a saved login, because its user says so. */
export function openLogin(w: Workspace, botId: string, id: string): void {
  const isForAll = findSecret(w, 'login', id).bots === 'all';
  if (isForAll && isAtGuest({ w, botId })) allow(w, botId, openKeys.login(id));
  else shareSecret(w, 'login', id, botId);
}
