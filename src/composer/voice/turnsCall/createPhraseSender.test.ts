// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { fakeClient, fakeEngine, pending } from '../../../shell/stores/testing/fakes';
import { getCallStore } from '../callStore';
import { getCallStatus } from './callStatus';
import { createPhraseSender } from './createPhraseSender';

/**
 * Wires a sender to a fake engine and reads its state through getCallStatus, so the tests check
 * the text that a user would see. The heard text is fixed to "Hm", which shows up when nothing
 * more important is known.
 */
function open() {
  const { api, method } = fakeClient();
  const selection = { botId: 'a', threadId: 't' };
  const engine = fakeEngine({
    selection,
    busy: false,
    selectedMessages: [],
    threadsSeq70: {},
  });
  const state = Object.assign(engine.state, { api, loadThread: vi.fn() });
  const phrases = createPhraseSender(state, { ...selection, callId: 'c' });
  phrases.watchReplies();
  const status = () => {
    const { send, hasReplied } = phrases.get();
    const isBusy = engine.get().busy;
    return getCallStatus({ heard: 'Hm', send, hasReplied, isBusy, doing: undefined }).text;
  };
  return { engine, method, phrases, send: method('sendMessage'), status };
}

it('sends a phrase only once, and shows when the bot has replied', async () => {
  const { engine, phrases, send, status } = open();
  const answer = pending();
  send.mockReturnValue(answer.promise);
  expect(status()).toBe('Heard: “Hm”');
  // Both calls start before the engine answers. They differ in case and spaces but share a send
  // id, so the second is dropped while the first is in progress.
  const presses = [phrases.send('Buy  milk'), phrases.send('buy milk ')];
  expect(status()).toBe('Sending…');
  // Simulates an engine whose clock is an hour behind.
  const at = Date.now() - 3_600_000;
  // The date of the stored message moves the baseline back by an hour. Without that, the reply
  // dated at + 1 would look older than the phrase and be ignored.
  answer.resolve({ ok: true, message: makeMessage('own', at, { role: 'user' }) });
  await Promise.all(presses);
  await phrases.send('BUY MILK');
  expect(send).toHaveBeenCalledExactlyOnceWith('a', 't', 'Buy milk', expect.any(String));
  expect([phrases.isConfirmed('Buy milk'), phrases.isConfirmed('Buy bread')]).toEqual([
    true,
    false,
  ]);
  expect(status()).toBe('Sent to chat · confirmed by server');

  // The reply is already there, but it does not count until the engine stops being busy.
  engine.set({ busy: true, selectedMessages: [makeMessage('reply', at + 1)] });
  expect(status()).toBe('Bot is working…');
  engine.set({ busy: false });
  expect(status()).toBe('Bot replied');
});

it('shows why a phrase was not sent, and retries it under the same id', async () => {
  const { phrases, send, status } = open();
  send.mockRejectedValueOnce(new EngineError('The bot is paused', 409));
  await phrases.send('Buy milk');
  expect(status()).toBe('Not sent: The bot is paused');
  await phrases.retry();
  expect(status()).toBe('Sent to chat · confirmed by server');
  // The compared arguments include the send id, which has to be equal for both attempts.
  expect(send.mock.calls[0]).toEqual(send.mock.calls[1]);
});

it('sends no phrase that the voice agent has passed to the bot in this call', async () => {
  const { engine, method, phrases, send } = open();
  const startedAt = Date.now();
  method('getLiveCall').mockResolvedValue({ id: 'c', startedAt });
  await getCallStore(engine.state).loadRunningCall();
  // 400 characters in total. The end that is used below has about 240, which is over the limit of
  // 200 from which a matching line end is enough.
  const long = 'and so on '.repeat(40);
  engine.set({
    threadsSeq70: {
      t: [
        makeMessage('before', startedAt - 60_000, { role: 'user', text: 'Buy bread' }),
        makeMessage('now', startedAt + 1000, { role: 'user', text: `Hm.\nBuy milk\n${long}` }),
        makeMessage('reply', startedAt + 2000, { text: 'Done' }),
      ],
    },
  });
  // "Buy bread" was said a minute before the call, far outside the tolerance of 2 s. "milk" is a
  // mere part of a line and too short for a match at the line end, "Done" is not from the user,
  // and an empty phrase matches nothing.
  const phrasesOfCall = ['buy  milk', long.slice(-240), 'Buy bread', 'milk', 'Done', ''];
  expect(phrasesOfCall.filter(phrases.isConfirmed)).toEqual(['buy  milk', long.slice(-240)]);
  await phrases.send('Buy milk');
  expect(send).not.toHaveBeenCalled();
});
