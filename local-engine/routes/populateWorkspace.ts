/*
 * Builds a large, repeatable workspace: it creates the bots, fills their own threads, adds further
 * threads and publishes the bots last. Everything happens in one synchronous transaction callback.
 * The loop index decides which bot owns a thread and whether that thread gets a question or a long
 * turn, so no random numbers are involved.
 */
import { newId } from '../base/ids';
import type { Workspace } from '../context';
import { practiceSelection } from '../integrations/models/practice';
import { type Bot, createBot, publishBot } from '../workspaces/bots/bots';
import { addMessage } from '../workspaces/threads/messages';
import { createThread } from '../workspaces/threads/threads';
import { fillThread } from './fillThread';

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

const pick = (list: string[], index: number): string => list[index % list.length] ?? '';
/**
 * Repeats stay distinguishable by a number that starts at 2. With eight titles, index 8 gives
 * 'Invoice 2041 2' and index 17 gives the second title with a 3.
 */
const pickNumbered = (list: string[], index: number): string =>
  index < list.length
    ? pick(list, index)
    : `${pick(list, index)} ${Math.floor(index / list.length) + 1}`;

/**
 * Each question has a new request id, so two cards with the same title remain separate requests.
 */
function addQuestion(w: Workspace, threadId: string, index: number): void {
  const requestId = newId();
  const title = pick(['May I book it?', 'Какой вариант лучше?'], index);
  const card = { title, options: ['Yes', 'Not yet'], requestId, requestType: 'question' as const };
  addMessage(w, threadId, { role: 'bot', text: 'One thing is open before I go on.', card });
}

function startLongTurn(w: Workspace, { id }: Bot, threadId: string): void {
  // The reply is returned only after the awaited step, which has a delay of 3600000 ms, or one
  // hour. Until then the turn stays open.
  w.turns.start(w, id, threadId, async (turn) => {
    const work = () => 'Read everything.';
    await turn.steps.run({ name: 'web_search', detail: 'a long list', delayMs: 3600_000, work });
    return { text: 'I have read everything there is.' };
  });
}

/**
 * Creates the workspace of a busy person for tests: bots with many and with few threads, running
 * turns, and open questions.
 */
export function populateWorkspace(w: Workspace, botCount: number, threadCount: number): void {
  w.db.transaction(() => {
    const bots = Array.from({ length: botCount }, (_, index) =>
      createBot(w, {
        name: pickNumbered(names, index),
        title: pick(titles, index),
        description: pick(titles, index + 3),
        color: pick(['yellow', 'teal', 'purple', 'pink', 'blue'], index),
        modelSelection: practiceSelection,
        approvalMode: 'ask',
      }),
    );
    for (const bot of bots) fillThread(w, bot.threadId, 12);
    for (let index = 0; index < threadCount; index += 1) {
      // Since 7919 and 1000 share no factor, 1000 threads in a row meet each remainder once.
      // Squaring favours low results: with ten bots, the first gets 317 of these threads and the
      // last 51. Index 1 has remainder 919, thus 0.844561, and goes to bots[8].
      const bot = bots[Math.floor((((index * 7919) % 1000) ** 2 / 1e6) * bots.length)];
      if (!bot) return;
      const thread = createThread(w, { botId: bot.id, title: pickNumbered(titles, index) });
      fillThread(w, thread.id, 2);
      if (index % 50 === 7) addQuestion(w, thread.id, index);
      // The number of running turns is limited, so only a few are started. The next message must
      // still be able to start one.
      if (index < 1000 && index % 200 === 3) startLongTurn(w, bot, thread.id);
    }
    for (const bot of bots) publishBot(w, bot.id);
  });
}
