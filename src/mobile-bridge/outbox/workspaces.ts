import { openOutboxDatabase } from '../../composer/outbox/database';
import { deviceStorage } from '../../engine/deviceStorage';
import { restoreEntries, stashEntries, storageAreas } from '../../engine/storageStash';
import { DEFAULT_TOLVA_CLOUD_ORIGIN } from '../server/origin';
import { originScopeHash } from '../server/originScopeHash';

/** The safe answers too late for the client's first look into the page's storage. */
const CHOSEN_KEY = 'tolva.mobile.chosen_server.v1';
/** Whose workspace lies in the page's storage. */
const OWNER_KEY = 'tolva.mobile.workspace_server.v1';
/** Whose messages wait under their own names. */
const SENDER_KEY = 'tolva.mobile.messages_server.v1';
const LEFT_PREFIX = 'tolva.mobile.left:';
/** All entries of a workspace in one, as earlier versions set it aside. */
const PACKED_PREFIX = 'tolva.mobile.left_workspace.v1:';
/** Language and theme go along to every server. */
const STAYS = /^tolva(?:\.mobile\.|\.ui\.lang$|-2a-ui-theme)/;

type Entries = [key: string, value: string][];

export const noteChosenServer = (origin: string) => deviceStorage.write(CHOSEN_KEY, origin);

const shelfOf = (server: string) => `${LEFT_PREFIX}${originScopeHash(server)}:`;

function unpack(server: string): void {
  const key = PACKED_PREFIX + originScopeHash(server);
  const packed = localStorage.getItem(key);
  if (packed === null) return;
  // Unpacked it is shorter, so it finds room in its own place.
  localStorage.removeItem(key);
  const kept: Entries[] = JSON.parse(packed);
  storageAreas.forEach(({ storage }, at) => {
    for (const [name, value] of kept[at] ?? []) storage.write(name, value);
  });
}

/** False where the storage is too full to hold both: then everything stays where it is. */
function exchangeStorage(left: string, entered: string): boolean {
  const isAside = storageAreas.every((area) =>
    stashEntries(area, shelfOf(left), (key) => !STAYS.test(key)),
  );
  if (isAside) unpack(entered);
  for (const area of storageAreas) restoreEntries(area, shelfOf(isAside ? entered : left));
  return isAside;
}

const readOwner = () => localStorage.getItem(OWNER_KEY) ?? DEFAULT_TOLVA_CLOUD_ORIGIN;

/** A phone that ends the app in the middle of a change keeps its safe, and may lose what the page has
 * stored since. Answers whether the page has to be opened anew, with what belongs to the server. */
export function isLeftBehind(server: string | null): boolean {
  if (server === null || localStorage.getItem(CHOSEN_KEY) === server) return false;
  const owner = readOwner();
  if (owner === null) deviceStorage.write(OWNER_KEY, server);
  // Without a note of it, the next page would ask for another one again.
  return noteChosenServer(server) && ![null, server].includes(owner);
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
  const left = readOwner();
  const sender = localStorage.getItem(SENDER_KEY) ?? left;
  if (entered !== left) {
    const isExchanged = left === null || exchangeStorage(left, entered);
    if (isExchanged) localStorage.setItem(OWNER_KEY, entered);
  }
  // A page that was closed in the middle leaves this to the next one.
  if (sender !== null && sender !== entered) await exchangeMessages(sender, entered);
  localStorage.setItem(SENDER_KEY, entered);
}
