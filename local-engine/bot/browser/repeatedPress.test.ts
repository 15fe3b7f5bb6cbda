/*
 * Checks that a payment made in a fork of a chat is not made again by a yes in the first chat. The
 * first chat asks and is left waiting, its fork presses the same button and gets a yes, and then
 * the first chat gets its own yes. The table varies what the fork does and says before its press.
 */
import { afterAll, expect, test } from 'vitest';
import { open, press, type Step, TestBrowserBots, yes } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

const button = (label: string) =>
  `<button type="button" onclick="fetch('/did', { method: 'POST', body: '${label}' })">${label}</button>`;

test.each<[string, what: string, Step[]]>([
  ['nothing else differs', 'It', [open('/')]],
  ['the bot describes the button in other words', 'The button that pays', [open('/')]],
  ['the browser has shown another page before', 'It', [open('/else'), open('/')]],
])(
  'a payment that a copy of the chat has made is not made again without a word, if %s',
  (_, what, steps) =>
    bots.use(async (bot) => {
      await bot.visit({ '/': `<p>Total 10 €</p>${button('Pay now')}` }, true);
      await bot.act([open('/'), press('Pay now')]);
      const first = bot.threadId;
      const [question] = await bot.tolva.messages(first);
      const path = `/api/bots/${bot.botId}/tasks/${first}/forks`;
      const { body } = await bot.tolva.call<{ task: { threadId: string } }>('POST', path, {
        messageId: question?.id,
      });
      // From here on the steps go to the fork, until the first id is put back.
      bot.threadId = body.task.threadId;
      await bot.act([...steps, { tool: 'click', input: { ref: 'Pay now', what } }, yes]);
      bot.threadId = first;
      await bot.act([yes]);
      // Two chats have said yes, but one request may arrive. The first chat must ask again
      // instead.
      expect(bot.findReceived('POST /did')).toHaveLength(1);
      expect((await bot.findCard())?.subtitle).toMatch(/Once more\?/);
    }),
);
