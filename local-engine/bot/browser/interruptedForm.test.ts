/*
 * Checks that a yes to filling in and sending a form ends where the page interrupts with a
 * question. The first yes covers the form, the second only the answer to the question, and neither
 * may lead to the press on “Send money” afterwards.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { answerPage, fill, open, TestBrowserBots } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

test.concurrent.for([
  ['at once', "confirm('More than usual?')"],
  ['a moment later', "setTimeout(() => confirm('More than usual?'), 100)"],
])(
  'a form whose page asks %s about what is filled in is not sent behind the back of the bot',
  ([, ask]) =>
    bots.use(async (bot) => {
      await bot.visit({
        '/': `<h1>Bank</h1><input aria-label="Amount" onchange="${ask}">
        <button onclick="fetch('/did', { method: 'POST' })">Send money</button>`,
      });
      await bot.act([open('/'), fill({ Amount: '500' }, 'Send money')]);
      bot.model.replies = [bot.writeCall(answerPage(true))];
      await bot.respond('allow');
      // The yes was none to this question.
      expect((await bot.findCard())?.title).toContain('Say yes to a question');
      // The reply comes late, so a press that was merely delayed would still arrive before the
      // check.
      bot.model.replies = [{ text: 'Done.', after: wait(5000) }];
      await bot.respond('allow');
      expect(bot.findReceived('POST /did')).toEqual([]);
    }),
);
