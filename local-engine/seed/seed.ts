import { keepLanguage, type Language, phrase } from '../bot/language';
import { russian } from '../bot/samples/russian';
import type { Workspace } from '../context';
import { changeBot, createBot, listBots } from '../workspace/bots';
import { addMessage, changeMessage, pageOfMessages } from '../workspace/messages';
import { firstBots, firstConversation } from './texts';

/** The bots and the conversation with which a new account opens. */
export function seedWorkspace(w: Workspace): void {
  const [main] = firstBots.map((settings) => createBot(w, settings));
  if (!main) return;
  for (const message of firstConversation) addMessage(w, main.threadId, message);
}

/** The given text of the start in the language of the page; undefined when it says so, or was changed. */
function retold(w: Workspace, text: string | undefined, first: string | undefined) {
  const isFirst = first !== undefined && (text === first || text === russian[first]);
  const own = isFirst ? phrase(w, first) : text;
  return own === text ? undefined : own;
}

/** Says what a new account opens with in another language, as far as nobody has touched it. */
function retellStart(w: Workspace): void {
  const bots = listBots(w);
  for (const first of firstBots) {
    const bot = bots.find(({ settings }) => settings.name === first.name);
    const title = retold(w, bot?.settings.title, first.title);
    const description = retold(w, bot?.settings.description, first.description);
    if (!bot || !(title || description)) continue;
    changeBot(w, bot.id, { ...(title && { title }), ...(description && { description }) });
  }
  const main = bots.find(({ settings }) => settings.defaultBot);
  if (!main) return;
  const { messages, hasMore } = pageOfMessages(w, main.threadId, firstConversation.length);
  // Once the user has said something, it is a conversation like any other.
  if (hasMore) return;
  for (const [at, { id, text: stored }] of messages.entries()) {
    const text = retold(w, stored, firstConversation[at]?.text);
    if (text) changeMessage(w, main.threadId, id, () => ({ text }));
  }
}

/** Notes in which language the account reads its pages. */
export function hearLanguage(w: Workspace, language: Language): void {
  if (w.languages.get(w.accountId) === language) return;
  w.db.transaction(() => {
    keepLanguage(w, language);
    retellStart(w);
  });
}
