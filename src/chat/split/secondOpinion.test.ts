// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { EngineError } from '../../engine/errors';
import { connectedEngine, makeBot } from '../../shell/engineState/testEngine';
import {
  createOpinionSender,
  opinionBotOrder,
  quoteQuestion,
  secondOpinionRequest,
} from './secondOpinion';

it('retries a second opinion in the same new thread under the same send id', async () => {
  const { engine, calls, bots } = await connectedEngine();
  const [, bot] = bots;
  if (!bot) throw new Error('no bot');
  const ask = createOpinionSender(engine, 'why?');
  // Only the first attempt to create a thread fails. Later ones would each return 'new'.
  calls.createThread.mockRejectedValueOnce(new EngineError('down', 0)).mockResolvedValue('new');
  calls.sendMessage.mockRejectedValue(new EngineError('down', 0));
  // The first attempt has no new thread and sends to the main thread, the second creates 'new',
  // and the third uses it again. Each send fails, and the error is swallowed so that the loop goes
  // on.
  for (let attempt = 0; attempt < 3; attempt += 1) await ask(bot, 'Title').catch(() => {});
  calls.sendMessage.mockResolvedValue({ ok: true, threadId: 'new' });
  expect(await ask(bot, 'Title')).toEqual({ botId: 'b', threadId: 'new' });
  // Four attempts need two calls, one that failed and one that worked, because the created thread
  // is remembered.
  expect(calls.createThread).toHaveBeenCalledTimes(2);
  const sends = calls.sendMessage.mock.calls.map(([, threadId, , sendId]) => [threadId, sendId]);
  expect(sends.map(([threadId]) => threadId)).toEqual(['b-main', 'new', 'new', 'new']);
  // Send ids belong to threads: one for b-main, and one shared by the three sends to 'new'.
  expect(new Set(sends.map(([, sendId]) => sendId)).size).toBe(2);
});

const file = '<attached-file path="/x/1" name="plan.txt"></attached-file>';

it('asks for a second opinion with the same question and titles the thread after it', () => {
  const question = ` compare\n  both ${file} `;
  expect(secondOpinionRequest(900, 'b', question, 'en')).toEqual({
    mode: 'sheet',
    botId: 'b',
    question: question.trim(),
    title: 'Second opinion: compare both',
  });
  expect(quoteQuestion(question)).toBe('compare\n  both ⟦📎 plan.txt⟧');
  // At 1100 px the answer fits beside the chat, while 900 px above gave a sheet.
  const long = secondOpinionRequest(1100, 'b', 'x'.repeat(60), 'ru');
  expect(long).toMatchObject({ mode: 'split', title: `Второе мнение: ${'x'.repeat(47)}…` });
  // A question of blanks alone makes no request.
  expect(secondOpinionRequest(1100, 'b', ' ', 'en')).toBeNull();
  const bots = [makeBot('a'), makeBot('b')];
  expect(opinionBotOrder(bots, 'a').map(({ id }) => id)).toEqual(['b', 'a']);
});
