import { domainToUnicode } from 'node:url';
import { createPacer } from '../../base/letOthersPass';
import {
  decodeAddress,
  isSearchEngine,
  readAddressText,
} from '../../integrations/browser/addressText';
import type { MessageRecord } from '../../wire';
import { requireBot } from '../../workspaces/bots/bots';
import { listResponsibleBots } from '../../workspaces/bots/delegatedJobs';
import { readBranch } from '../../workspaces/threads/threadContext';
import type { Turn } from '../turn/turn';
import { findReason } from './browserRules';
import { findAddresses, listTexts } from './findAddresses';

/**
 * The tools that return text written by others. Notes and tables of the bot do not count: it
 * could have stored its own address there.
 */
const externalTools = /^(read_mail|github_read|mcp__.+)$/;

/**
 * What a bot or its app adds to a message of the user stands below one of these marks: the choice in
 * an app, for example, or the summary of an earlier chat. Lines that begin with ">" quote the bot.
 */
const botMark =
  /^(?:🧩|🛠|Context from the previous chat \(|Контекст из прошлого чата \(|\[(?:Canvas context|Контекст Canvas|Selected element in Canvas|Выбранный элемент в Canvas) «)/mu;

interface UserText {
  seq: number;
  id: string;
  text: string;
}

/** Returns what people have typed to the bot and to those that have given it the task. */
const readTypedTexts = ({ w, botId, threadId }: Turn, limit = -1): UserText[] =>
  listResponsibleBots(w, { botId, threadId }).flatMap((one) =>
    w.db
      .all<UserText>(
        `SELECT seq, id, record ->> '$.text' AS text FROM messages
          WHERE accountId = ? AND threadId = ? AND record ->> '$.role' = 'user'
            AND record ->> '$.isForm' IS NULL ORDER BY seq DESC LIMIT ?`,
        w.accountId,
        one.threadId,
        limit,
      )
      .map(({ text, ...rest }) => ({
        ...rest,
        text: (text.split(botMark)[0] ?? '').replace(/^>.*/gm, ''),
      }))
      .filter(({ text }) => text !== ''),
  );

const readInstructions = ({ w, botId, threadId }: Turn): string[] =>
  listResponsibleBots(w, { botId, threadId }).flatMap((one) => {
    const { instructions = '', description = '' } = requireBot(w, one.botId).settings;
    return [instructions, description];
  });

interface Writing {
  text: string;
  isByBot: boolean;
}

/** Returns what bots and services have written in these conversations, oldest first. */
function readWritings({ w, botId, threadId }: Turn): Writing[] {
  const readMessage = ({ role, text, call, tool }: MessageRecord): Writing[] => {
    const output = call && externalTools.test(call.name) ? (tool?.output ?? '') : '';
    return [
      { text: role === 'user' ? '' : text, isByBot: true },
      { text: listTexts(call?.input).join('\n'), isByBot: true },
      { text: output, isByBot: false },
    ];
  };
  return listResponsibleBots(w, { botId, threadId })
    .toReversed()
    .flatMap((one) => readBranch(w, one.threadId).flatMap(readMessage))
    .filter(({ text }) => text !== '');
}

/**
 * Whoever repeats an address may use other capitals, punctuation or encoding. The dots between words
 * stay: "my.name/is-ann" must not be found in "My name is Ann".
 */
const normalize = (text: string): string =>
  decodeAddress(text)
    .normalize('NFKC')
    .toLowerCase()
    .replace(/\.(?!\S)|[^\p{L}\p{N}.]+/gu, '');

/**
 * Keeps only the addresses in a text. What follows one may be private and does not belong to it. Some
 * languages write no blanks, but no address contains their punctuation.
 */
const normalizeAddresses = (text: string): string =>
  text
    .split(/[\s\u3000-\u303F\uFF00-\uFF0F\uFF1A-\uFF1F]+/)
    .filter((word) => /[/?]\S/.test(word))
    .map(normalize)
    .join('\n');

/** A service can turn any text of the bot into an address. */
const normalizeBotText = (text: string): string => normalize(text).replaceAll('.', '');

/** Returns an address as others may have written it: browsers convert the names of some hosts. */
function listForms(address: string): string[] {
  const { hostname } = new URL(address);
  const plain = address.replace(/^https?:\/\//i, '');
  return [plain, plain.replace(hostname, domainToUnicode(hostname))].map(normalize);
}

/**
 * Returns the addresses that the bot has written itself. The others were given by a person, or by a
 * service before the bot wrote them.
 */
export async function findOwnAddresses(turn: Turn, addresses: string[]): Promise<string[]> {
  const withText = addresses.filter((one) => readAddressText(one) && !isSearchEngine(one));
  if (withText.length === 0) return [];
  const pace = createPacer();
  const typed = readTypedTexts(turn).map(({ text }) => text);
  const given = [...readInstructions(turn), ...typed].map(normalizeAddresses).join('\n');
  const others = withText.filter(
    (address) => !listForms(address).some((form) => given.includes(form)),
  );
  if (others.length === 0) return [];
  await pace();
  const writings = readWritings(turn);
  for (const writing of writings) {
    await pace();
    writing.text = (writing.isByBot ? normalizeBotText : normalizeAddresses)(writing.text);
  }
  const own: string[] = [];
  for (const address of others) {
    await pace();
    const [form = ''] = listForms(address);
    const botForm = normalizeBotText(address);
    const first = writings.find(({ text, isByBot }) => text.includes(isByBot ? botForm : form));
    if (first?.isByBot !== false) own.push(address);
  }
  return own;
}

/** How much sites have learned from the bots, by the last message that a person has typed to them. */
const toldLengths = new Map<string, number>();
const MAX_KEPT = 1000;

const getLastTyped = (turn: Turn): string =>
  readTypedTexts(turn, 20).toSorted((one, other) => other.seq - one.seq)[0]?.id ?? turn.w.accountId;

export const getToldLength = (turn: Turn): number => toldLengths.get(getLastTyped(turn)) ?? 0;

export function addToldLength(turn: Turn, length: number): void {
  if (length === 0) return;
  const key = getLastTyped(turn);
  const told = (toldLengths.get(key) ?? 0) + length;
  toldLengths.delete(key);
  toldLengths.set(key, told);
  for (const oldest of toldLengths.keys())
    if (toldLengths.size > MAX_KEPT) toldLengths.delete(oldest);
}

/**
 * Returns whether a tool would tell others too much in addresses that the bot has written, or has too
 * many addresses to check them. What it may tell counts as told.
 */
export async function tellsTooMuch(turn: Turn, input: Record<string, unknown>): Promise<boolean> {
  const addresses = findAddresses(input);
  if (!addresses) return true;
  const own = await findOwnAddresses(turn, addresses);
  const lengths = own.map((one) => readAddressText(one).length);
  const sum = lengths.reduce((total, length) => total + length, 0);
  const told = getToldLength(turn) + sum;
  const isTooMuch = lengths.some(
    (length) => findReason({ deed: 'tell', isKnown: false, length, told: told - length }) !== null,
  );
  if (!isTooMuch) addToldLength(turn, sum);
  return isTooMuch;
}
