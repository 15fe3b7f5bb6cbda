/*
 * Moves logins and secrets from a source folder into the workspace's vault in two calls. The first
 * lists the items without their values and seals the folder's id and an expiry time into a token.
 * The second demands that token and the user's confirmation, reads the source again, and writes
 * the selected items in one transaction. Items are matched with stored ones by a shared key, and
 * both calls compare them in the same way, so the conflicts shown are the ones that the transfer
 * acts on.
 */
import { ApiError } from '../../base/http/apiError';
import { asFields, type Fields, type Input } from '../../base/http/input';
import type { Workspace } from '../../context';
import { listBots } from '../../workspaces/bots/bots';
import { addSecret, changeSecret } from '../../workspaces/vault/secrets';
import {
  type Bots,
  compareItem,
  contentOf,
  itemKeyOf,
  readStoredItems,
  sortNewestFirst,
} from './compareVaults';
import { openToken, sealToken } from './sealedToken';
import { openSource, type SourceFolder } from './sourceFolder';
import { readSourceVault, type SourceItem } from './sourceVault';
import { VaultReceipts } from './vaultReceipts';

/**
 * Ten minutes, 600,000 ms. After that the user has to list the vault again before a transfer.
 */
const PREVIEW_LIFETIME_MS = 10 * 60 * 1000;

/**
 * A folder that is not found becomes null, so that listing can answer with an empty vault instead
 * of failing. Errors that are not an ApiError, and other codes, pass through unchanged.
 */
async function openVaultFolder(w: Workspace, folder: string): Promise<SourceFolder | null> {
  try {
    return await openSource(w, folder);
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    if (error.code === 'SOURCE_NOT_FOUND') return null;
    if (error.code !== 'BLACKLISTED_PATH') throw error;
    // The vault screens of the client know only this code for folders that must not be read.
    throw new ApiError(400, 'SYMLINK_ESCAPE', error.message);
  }
}

/** Lists what can be moved, without any secret values. */
export async function discoverVault(w: Workspace, folder: string) {
  // Without a folder the answer is still ok, with empty lists and vault_found false. Its token
  // carries no source id, and a transfer refuses it.
  const source = await openVaultFolder(w, folder);
  const { items, personal } = source
    ? await readSourceVault(w, source)
    : { items: [], personal: 0 };
  const target = readStoredItems(w, items);
  const receipts = new VaultReceipts(w);
  const isNeeded = (item: SourceItem) =>
    receipts.hasMoved(target.has(itemKeyOf(item)) ? item.bots : receipts.findNewUsers(item));
  const expiresAt = w.clock.now() + PREVIEW_LIFETIME_MS;
  const listed = items.map((item) => ({
    kind: item.kind,
    shown: {
      id: item.id,
      mapped_tolva_bots: item.bots,
      unmapped_source_bots_count: item.strangers,
      needed_by_migrated_bots: isNeeded(item),
      conflict_status: compareItem(item, target.get(itemKeyOf(item))),
      updated_at: item.updatedAt,
      ...(item.kind === 'secret'
        ? { name: item.name }
        : {
            site: item.name,
            hosts: [item.name],
            exact_host: item.exactHost,
            username: item.username,
            has_totp: item.totp !== '',
          }),
    },
  }));
  // Separates the mixed list by kind and drops the wrapper, so the answer holds only the shown
  // part of each item.
  const of = (kind: string) => listed.filter((one) => one.kind === kind).map(({ shown }) => shown);
  const [logins, secrets] = [of('login'), of('secret')];
  // Counts items that would bring something: the status has to end in "new" or contain "older", as
  // same_older_in_target does. Other statuses are left out even when a moved bot needs the item.
  const needed = (list: typeof logins) =>
    list.filter((one) => one.needed_by_migrated_bots && /new$|older/.test(one.conflict_status));
  return {
    ok: true,
    preview_token: sealToken(w, 'vault', { source: source?.id, expiresAt }),
    expires_at: expiresAt,
    source_dir_hash: source?.id ?? '',
    vault_found: items.length + personal > 0,
    summary: {
      total_logins: logins.length,
      needed_logins: needed(logins).length,
      total_secrets: secrets.length,
      needed_secrets: needed(secrets).length,
      providers_found: [],
      skipped_member_secrets_count: personal,
    },
    logins,
    secrets,
    providers: [],
  };
}

/**
 * "all" outweighs any list. Otherwise this is a union in which the first list keeps its order: a,
 * b with b, c gives a, b, c. The transfer relies on that order to detect added bots.
 */
const mergeBots = (some: Bots, more: Bots): Bots =>
  some === 'all' || more === 'all' ? 'all' : [...new Set([...some, ...more])];

/**
 * Gives the user's choice for an item that has no bots of its own here. Ids of bots that the
 * workspace does not have are dropped, and a missing choice means no bot.
 */
function readFallback(w: Workspace, choices: Fields, id: string): Bots {
  const choice = choices[id];
  if (choice === 'all') return 'all';
  const known = new Set(listBots(w).map((bot) => bot.id));
  return Array.isArray(choice) ? choice.filter((one) => known.has(one)) : [];
}

/** Stores the selected items in Tolva's vault, encrypted with its own key. */
export async function transferVault(w: Workspace, input: Input) {
  // Stops before the folder is opened, so nothing is read from the source without the user's
  // consent.
  if (input.optionalFlag('confirmed_blind_transfer') !== true) {
    throw new ApiError(400, 'CONFIRMATION_REQUIRED', "This needs the user's approval.");
  }
  const source = await openVaultFolder(w, input.optionalText('source_dir', { max: 1024 }) ?? '');
  const note = openToken(w, 'vault', input.text('preview_token'));
  // The token must have been made for this very folder, which is compared by id and not by path. A
  // missing folder, an unreadable token and an expired one all give the same answer, and the user
  // has to list again.
  if (!source || note?.source !== source.id || Number(note.expiresAt) < w.clock.now()) {
    throw new ApiError(409, 'INVALID_PREVIEW_TOKEN', 'What was shown is out of date.');
  }
  const { items } = await readSourceVault(w, source);
  const wanted = {
    login: input.texts('login_ids', 10_000),
    secret: input.texts('secret_ids', 10_000),
  };
  // When the field is absent nothing is confirmed, so stored items that differ keep their values.
  const overwrite = input.has('overwrite_ids') ? input.texts('overwrite_ids', 10_000) : [];
  const fallback = asFields(input.fields.fallback_bots_for_unmapped);
  const mergesBots = input.optionalFlag('merge_bot_grants') === true;

  const transferred = { login: 0, secret: 0 };
  const merged = { login: 0, secret: 0 };
  const skipped = { newer_or_equal: 0, conflict_not_confirmed: 0, unmapped_bots: 0 };
  // Of several items with the same key, the newest is stored, and the bots of all may use it.
  const chosen = sortNewestFirst(items.filter(({ kind, id }) => wanted[kind].includes(id)));
  const target = readStoredItems(w, items);
  const receipts = new VaultReceipts(w);
  // Filled for all chosen items before the first write. If the newest of two items with one key
  // belongs to bot a and the older to bot b, the newest is already stored with a and b.
  const users = new Map<string, Bots>();
  for (const item of chosen) {
    const key = itemKeyOf(item);
    const own = target.has(key) ? receipts.findNewUsers(item) : item.bots;
    // The fallback applies only to items without any bots. An item whose bots are all known
    // already gets an empty list here, not the fallback.
    const used = item.bots.length > 0 ? own : readFallback(w, fallback, item.id);
    users.set(key, mergeBots(users.get(key) ?? [], used));
    receipts.add(item);
  }
  // The receipts are saved in the same transaction as the vault entries, so the two do not drift
  // apart when a write fails.
  w.db.transaction(() => {
    receipts.save();
    for (const item of chosen) {
      const { kind, name, exactHost, username, password, totp } = item;
      const key = itemKeyOf(item);
      const known = target.get(key);
      const used = users.get(key) ?? [];
      // A stored entry never loses bots, and it gains some only if the user agreed to merging. A
      // new entry simply gets the bots worked out above.
      const bots = known ? mergeBots(known.bots, mergesBots ? used : []) : used;
      const conflict = compareItem(item, known);
      // A new key is always stored. An existing one is replaced only if it is the older version
      // and the user named this item's id for overwriting.
      const isTaken =
        !known || (conflict === 'same_older_in_target' && overwrite.includes(item.id));
      if (isTaken) {
        // An empty totp becomes undefined, which JSON.stringify leaves out. For a plain secret,
        // the password field holds the value itself.
        const login = { username, password, totp: totp || undefined };
        const value = kind === 'login' ? JSON.stringify(login) : password;
        const facts = { bots, ...(kind === 'login' && { site: name, exactHost }) };
        const id = known?.id ?? addSecret(w, { kind, name, value, facts });
        if (known) changeSecret(w, kind, id, { value, facts: { bots } });
        // Keeps the map in step with the vault, so a later item with the same key finds this entry
        // as known and does not add a second one.
        target.set(key, { id, bots, updatedAt: item.updatedAt, content: contentOf(item) });
        transferred[kind] += 1;
        if (bots.length === 0) skipped.unmapped_bots += 1;
        continue;
      }
      // Comparing as text works because merging keeps the known bots in front: "a" against "a,b"
      // shows an addition, and equal texts mean nothing new.
      const hasMoreBots = String(bots) !== String(known.bots);
      if (hasMoreBots) changeSecret(w, kind, known.id, { facts: { bots } });
      // Each item that is not taken lands in one counter. An unconfirmed conflict counts as such
      // even if its bots were extended just before.
      if (conflict === 'same_older_in_target') skipped.conflict_not_confirmed += 1;
      else if (hasMoreBots) merged[kind] += 1;
      else skipped.newer_or_equal += 1;
    }
  });
  const plural = ({ login, secret }: typeof merged) => ({ logins: login, secrets: secret });
  // The missing count covers requested ids that the second reading of the source did not contain,
  // for example items deleted since the listing.
  return {
    ok: true,
    transferred: { ...plural(transferred), providers: [] },
    grants_merged: plural(merged),
    skipped: {
      ...skipped,
      missing_in_source_count: [...wanted.login, ...wanted.secret].filter(
        (id) => !chosen.some((item) => item.id === id),
      ).length,
      already_connected_providers: [],
    },
    target_key_created: false,
  };
}
