import { hashOf } from '../../base/ids';
import { createPacer } from '../../base/letOthersPass';
import type { Workspace } from '../../context';
import { isSearchEngine, readAddressText } from '../../integrations/browser/addressText';
import type { Turn } from '../turn/turn';
import { findAddressKeys, getAddressKey } from './addressesInText';
import { listTexts, readAddress } from './findAddresses';
import { readResults, readTasks, readTypedTexts } from './givenTexts';

const hasText = (address: string): boolean =>
  readAddressText(address) !== '' && !isSearchEngine(address);

async function findKeys(texts: string[]): Promise<Set<string>> {
  const pace = createPacer();
  const keys = new Set<string>();
  for (const text of texts) {
    await pace();
    for (const key of findAddressKeys(text)) keys.add(key);
  }
  return keys;
}

const hashAddress = (address: string): string => hashOf(getAddressKey(address));

/** Returns what is remembered of an address: whether its site knows it already. */
const findWritten = ({ db, accountId }: Workspace, address: string) =>
  db.first<{ isTold: number }>(
    'SELECT isTold FROM ownAddresses WHERE accountId = ? AND hash = ?',
    accountId,
    hashAddress(address),
  );

/** Returns the addresses in what a bot writes. Only a field for one may hold it with blanks. */
async function listWritten(input: Record<string, unknown>): Promise<string[]> {
  const texts = listTexts(input);
  const keys = [...(await findKeys(texts))].map((key) => `https://${key}`);
  const whole = texts.flatMap((text) => readAddress(text.trim())?.href ?? []);
  return [...keys, ...whole].filter(hasText);
}

/**
 * Call it before each call of a bot. An address that it writes stays its own, wherever it stands
 * afterwards: on a page, in the task of a routine or in a service. One that it only repeats does not.
 */
export async function noteWrittenAddresses(
  turn: Turn,
  input: Record<string, unknown>,
): Promise<void> {
  const { w } = turn;
  const addresses = (await listWritten(input)).filter((one) => !findWritten(w, one));
  if (addresses.length === 0) return;
  const read = await findKeys([
    ...readTypedTexts(turn),
    ...readTasks(turn),
    ...readResults(turn, false),
  ]);
  const pace = createPacer();
  for (const address of addresses) {
    await pace();
    if (read.has(getAddressKey(address))) continue;
    const sql = 'INSERT OR IGNORE INTO ownAddresses (accountId, hash) VALUES (?, ?)';
    w.db.run(sql, w.accountId, hashAddress(address));
  }
}

/**
 * Returns the addresses that a bot has written itself. The others were given: a person has typed the
 * very same one, or it stands in what the bot has read, and no bot has written it first.
 */
export async function findOwnAddresses(turn: Turn, addresses: string[]): Promise<string[]> {
  const withText = addresses.filter(hasText);
  if (withText.length === 0) return [];
  const typed = await findKeys(readTypedTexts(turn));
  const others = withText.filter((one) => !typed.has(getAddressKey(one)));
  if (others.length === 0) return [];
  const read = await findKeys([...readTasks(turn), ...readResults(turn, true)]);
  return others.filter(
    (one) => !read.has(getAddressKey(one)) || findWritten(turn.w, one)?.isTold === 0,
  );
}

/** In characters. What says more besides an address can be a mail that somebody has pasted. */
const MAX_SENTENCE = 100;

/** Whether a person has typed an address in this conversation, alone or in a short sentence. */
export async function isTypedAddress(turn: Turn, address: string): Promise<boolean> {
  const isShort = (text: string) => text.trim().length <= address.length + MAX_SENTENCE;
  return (await findKeys(readTypedTexts(turn).filter(isShort))).has(getAddressKey(address));
}

/** Many pages lead to an address through one of their own, which holds it. */
const listTargets = (link: string): string[] => [
  link,
  ...[...new URL(link).searchParams.values()].filter(
    (value) => /^https?:/.test(value) && URL.canParse(value),
  ),
];

/** Whether following a link tells its site something new that a bot has written. */
export async function isOwnLink(turn: Turn, link: string): Promise<boolean> {
  const isNew = (address: string) => findWritten(turn.w, address)?.isTold === 0;
  return (await findOwnAddresses(turn, listTargets(link).filter(isNew))).length > 0;
}

/** Whether the site of an address knows it already, so that it tells nothing new. */
export const isTold = (w: Workspace, address: string): boolean =>
  findWritten(w, address)?.isTold === 1;

/** Call it when sites learn these addresses. */
export function noteToldAddresses({ db, accountId }: Workspace, addresses: string[]): void {
  const sql = `INSERT INTO ownAddresses (accountId, hash, isTold) VALUES (?, ?, 1)
    ON CONFLICT DO UPDATE SET isTold = 1`;
  const told = addresses.filter((one) => /^https?:/.test(one) && hasText(one));
  // If this is lost, the user is asked once more.
  db.attempt(() => {
    for (const address of told) db.run(sql, accountId, hashAddress(address));
  });
}

/** Call it if a person has agreed to a card with this input, and with it to what it has the bot open. */
export const noteAgreedAddresses = async (
  w: Workspace,
  input: Record<string, unknown>,
): Promise<void> => noteToldAddresses(w, await listWritten(input));
