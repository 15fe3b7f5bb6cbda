import { openOutboxDatabase } from '../../composer/outbox/database';
import { deviceStorage } from '../../engine/deviceStorage';
import { restoreEntries, stashEntries, storageAreas } from '../../engine/storageStash';
import { originScopeHash } from '../server/originScopeHash';
import { DEFAULT_TOLVA_CLOUD_ORIGIN } from '../server/serverOrigin';

/**
 * The chosen server. It is also kept here, because the phone's secure storage responds too late
 * for the client's first read.
 */
const CHOSEN_SERVER_KEY = 'tolva.mobile.chosen_server.v1';
/** The server whose data is currently in the page's storage. */
const STORAGE_SERVER_KEY = 'tolva.mobile.workspace_server.v1';
/**
 * The server whose unsent messages can be sent now. Those of all other servers have a changed
 * account id, see `reassignMessage`.
 */
const MESSAGES_SERVER_KEY = 'tolva.mobile.messages_server.v1';
const STASH_PREFIX = 'tolva.mobile.left:';
/** Earlier versions stored all entries of a workspace as one JSON value under this prefix. */
const OLD_STASH_PREFIX = 'tolva.mobile.left_workspace.v1:';
/** The language and the theme are shared by all servers. */
const SHARED_KEYS = /^tolva(?:\.mobile\.|\.ui\.lang$|-2a-ui-theme)/;

type Entries = [key: string, value: string][];

export const saveChosenServer = (origin: string) => deviceStorage.write(CHOSEN_SERVER_KEY, origin);

const getStashPrefix = (server: string) => `${STASH_PREFIX}${originScopeHash(server)}:`;

function restoreOldStash(server: string): void {
  const key = OLD_STASH_PREFIX + originScopeHash(server);
  const json = localStorage.getItem(key);
  if (json === null) return;
  // Removes the old value first to free space for its entries.
  localStorage.removeItem(key);
  const entriesByArea: Entries[] = JSON.parse(json);
  storageAreas.forEach(({ storage }, index) => {
    for (const [name, value] of entriesByArea[index] ?? []) storage.write(name, value);
  });
}

/**
 * Stores the data of the previous server under a prefix and restores that of the new one. Returns
 * false and changes nothing if the storage is too full for the data of both.
 */
function swapStorage(previousServer: string, newServer: string): boolean {
  const isStashed = storageAreas.every((area) =>
    stashEntries(area, getStashPrefix(previousServer), (key) => !SHARED_KEYS.test(key)),
  );
  if (isStashed) restoreOldStash(newServer);
  for (const area of storageAreas)
    restoreEntries(area, getStashPrefix(isStashed ? newServer : previousServer));
  return isStashed;
}

const readStorageServer = () =>
  localStorage.getItem(STORAGE_SERVER_KEY) ?? DEFAULT_TOLVA_CLOUD_ORIGIN;

/**
 * Returns true if the page must reload with the data of this server. The phone may close the app
 * during a switch: the secure storage then contains the new server, but the page's storage was
 * not written.
 */
export function needsReload(server: string | null): boolean {
  if (server === null || localStorage.getItem(CHOSEN_SERVER_KEY) === server) return false;
  const storageServer = readStorageServer();
  if (storageServer === null) deviceStorage.write(STORAGE_SERVER_KEY, server);
  // Reloads only if the server could be saved. Otherwise the page would reload forever.
  return saveChosenServer(server) && ![null, server].includes(storageServer);
}

/**
 * Adds the previous server to the account id of its messages, so that no session of another
 * server sends them. Messages of the new server get their original account id back.
 */
function reassignMessage<Message extends { accountId?: string }>(
  message: Message,
  previousServer: string,
  newServer: string,
): Message {
  const { accountId = '', ...rest } = message;
  const withAccountId = (id: string) => ({ ...rest, ...(id && { accountId: id }) }) as Message;
  if (accountId.startsWith(`${newServer} `))
    return withAccountId(accountId.slice(newServer.length + 1));
  return accountId.startsWith('https://')
    ? message
    : withAccountId(`${previousServer} ${accountId}`);
}

async function swapMessages(previousServer: string, newServer: string): Promise<void> {
  const database = await openOutboxDatabase();
  const transaction = database.transaction('outbox', 'readwrite');
  for (const message of await transaction.store.getAll()) {
    await transaction.store.put(reassignMessage(message, previousServer, newServer));
  }
  await transaction.done;
  database.close();
}

/**
 * Switches the page's data to the chosen server. Drafts, open pages and unsent messages belong to
 * one server, so they are stashed and restored. The page's storage is switched synchronously. Do
 * not send messages until the promise resolves.
 */
export async function switchWorkspace(): Promise<void> {
  const newServer = localStorage.getItem(CHOSEN_SERVER_KEY);
  if (newServer === null) return;
  const previousServer = readStorageServer();
  const messagesServer = localStorage.getItem(MESSAGES_SERVER_KEY) ?? previousServer;
  if (newServer !== previousServer) {
    const isSwapped = previousServer === null || swapStorage(previousServer, newServer);
    if (isSwapped) localStorage.setItem(STORAGE_SERVER_KEY, newServer);
  }
  // Compares with the server of the messages, not of the page's storage. This also completes a
  // switch that was interrupted when the page was closed.
  if (messagesServer !== null && messagesServer !== newServer)
    await swapMessages(messagesServer, newServer);
  localStorage.setItem(MESSAGES_SERVER_KEY, newServer);
}
