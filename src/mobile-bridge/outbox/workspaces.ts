import { openOutboxDatabase } from '../../composer/outbox/database';
import { DEFAULT_TOLVA_CLOUD_ORIGIN } from '../server/origin';
import { originScopeHash } from '../server/originScopeHash';

/** The safe answers too late for the client's first look into the page's storage. */
const CHOSEN_KEY = 'tolva.mobile.chosen_server.v1';
/** Whose workspace lies in the page's storage. */
const OWNER_KEY = 'tolva.mobile.workspace_server.v1';
/** Whose messages wait under their own names. */
const SENDER_KEY = 'tolva.mobile.messages_server.v1';
const LEFT_PREFIX = 'tolva.mobile.left_workspace.v1:';
/** Language and theme go along to every server. */
const STAYS = /^tolva(?:\.mobile\.|\.ui\.lang$|-2a-ui-theme)/;

type Entries = [key: string, value: string][];

export const noteChosenServer = (origin: string) => localStorage.setItem(CHOSEN_KEY, origin);

function takeOut(storage: Storage): Entries {
  const entries = Object.entries<string>(storage).filter(([key]) => !STAYS.test(key));
  for (const [key] of entries) storage.removeItem(key);
  return entries;
}

function exchangeStorage(left: string, entered: string): void {
  const areas = [localStorage, sessionStorage];
  const taken = JSON.stringify(areas.map(takeOut));
  localStorage.setItem(LEFT_PREFIX + originScopeHash(left), taken);
  const key = LEFT_PREFIX + originScopeHash(entered);
  const kept: Entries[] = JSON.parse(localStorage.getItem(key) ?? '[]');
  localStorage.removeItem(key);
  areas.forEach((area, at) => {
    for (const [name, value] of kept[at] ?? []) area.setItem(name, value);
  });
}

/** Messages for the server that was left get an owner whom no session of another server has; those
 * of the server that the phone comes back to get their own back. */
function changeOwner<Message extends { accountId?: string }>(
  message: Message,
  left: string,
  entered: string,
): Message {
  const { accountId = '', ...rest } = message;
  const own = (id: string) => ({ ...rest, ...(id && { accountId: id }) }) as Message;
  if (accountId.startsWith(`${entered} `)) return own(accountId.slice(entered.length + 1));
  return accountId.startsWith('https://') ? message : own(`${left} ${accountId}`);
}

async function exchangeMessages(left: string, entered: string): Promise<void> {
  const database = await openOutboxDatabase();
  const change = database.transaction('outbox', 'readwrite');
  for (const message of await change.store.getAll()) {
    await change.store.put(changeOwner(message, left, entered));
  }
  await change.done;
  database.close();
}

/**
 * What a person has written, opened and not sent yet belongs to one server. Another one finds the
 * page empty, or as it was left there. The page's storage is exchanged before this returns; nothing
 * may be sent until the promise is settled.
 */
export async function enterWorkspace(): Promise<void> {
  const entered = localStorage.getItem(CHOSEN_KEY);
  if (entered === null) return;
  const left = localStorage.getItem(OWNER_KEY) ?? DEFAULT_TOLVA_CLOUD_ORIGIN;
  const sender = localStorage.getItem(SENDER_KEY) ?? left;
  if (entered !== left) {
    localStorage.setItem(OWNER_KEY, entered);
    if (left !== null) exchangeStorage(left, entered);
  }
  // A page that was closed in the middle leaves this to the next one.
  if (sender !== null && sender !== entered) await exchangeMessages(sender, entered);
  localStorage.setItem(SENDER_KEY, entered);
}
