/*
 * Fills one workspace with invented bots, threads and messages, all inside a single transaction.
 * The bots come first, because each thread needs the id of a bot. The threads are then spread
 * unevenly over them, and a fixed few also get an open question or a running turn. Names, titles
 * and the choice of bot all derive from the loop index, so equal counts give the same layout
 * again.
 */
import { newId } from '../base/ids';
import type { Workspace } from '../context';
import { type Bot, createBot, publishBot } from '../homes/bots/bots';
import { addMessage } from '../homes/threads/messages';
import { createThread } from '../homes/threads/threads';
import { defaultModel } from '../reach/models/practice';
import { fillThread } from './fill';

const names = [
  'Ada',
  'Юля',
  'Travel planner for the whole family and the two dogs',
  'Бухгалтерия и счета за квартиру, дачу и гараж',
  '🍋 Kitchen',
  'Max',
  'Переводчик',
  'Dr. Ingeborg von Hohenstein-Sonnenberg',
  'QA',
  '🚀 Запуск',
];
const titles = [
  'Invoice 2041',
  'Что приготовить на ужин?',
  'Compare the three offers for the new windows and tell me which one lasts longest',
  '🎂 Birthday',
  'Отпуск в июле',
  'Fix the login page',
  'Notes',
  'Сравнить тарифы на электричество и написать жалобу управляющей компании',
];

/**
 * The index wraps round, so a list may be shorter than the count asked for. An empty list gives
 * the empty string.
 */
const pick = (list: string[], index: number): string => list[index % list.length] ?? '';
/**
 * The first pass through the list gives plain entries, later passes add the number of the pass.
 * With ten names, index 9 gives '🚀 Запуск' and index 10 gives 'Ada 2'.
 */
const numbered = (list: string[], index: number): string =>
  index < list.length
    ? pick(list, index)
    : `${pick(list, index)} ${Math.floor(index / list.length) + 1}`;

function ask(w: Workspace, threadId: string, index: number): void {
  const requestId = newId();
  const title = pick(['May I book it?', 'Какой вариант лучше?'], index);
  const card = { title, options: ['Yes', 'Not yet'], requestId, requestType: 'question' as const };
  addMessage(w, threadId, { role: 'bot', text: 'One thing is open before I go on.', card });
}

/** Work that goes on until somebody stops it. */
function keepBusy(w: Workspace, { id }: Bot, threadId: string): void {
  w.turns.begin(w, id, threadId, async (turn) => {
    const work = () => 'Read everything.';
    await turn.steps.run({ name: 'web_search', detail: 'a long list', takes: 3600_000, work });
    return { text: 'I have read everything there is.' };
  });
}

/** Fills the workspace of a busy person: unequal bots, some threads that run and some that wait. */
export function populate(w: Workspace, botCount: number, threadCount: number): void {
  w.db.transaction(() => {
    // Title and description come from the same list, three places apart, so they differ within a
    // bot. Bot 6 has 'Notes' as title and, as 9 % 8 is 1, 'Что приготовить на ужин?' as
    // description.
    const bots = Array.from({ length: botCount }, (_, index) =>
      createBot(w, {
        name: numbered(names, index),
        title: pick(titles, index),
        description: pick(titles, index + 3),
        color: pick(['yellow', 'teal', 'purple', 'pink', 'blue'], index),
        modelSelection: defaultModel,
        approvalMode: 'ask',
      }),
    );
    for (const bot of bots) fillThread(w, bot.threadId, 12);
    for (let index = 0; index < threadCount; index += 1) {
      // The first bots have many threads, the last ones few.
      const bot = bots[Math.floor((((index * 7919) % 1000) ** 2 / 1e6) * bots.length)];
      // The squared fraction stays below 1, so a bot is missing only if there are none at all.
      // Then there is nothing to fill or publish either.
      if (!bot) return;
      const thread = createThread(w, { botId: bot.id, title: numbered(titles, index) });
      fillThread(w, thread.id, 2);
      if (index % 50 === 7) ask(w, thread.id, index);
      // Only so many work at once; whoever writes next must still find a place.
      if (index < 1000 && index % 200 === 3) keepBusy(w, bot, thread.id);
    }
    for (const bot of bots) publishBot(w, bot.id);
  });
}
