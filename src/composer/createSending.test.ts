// @vitest-environment jsdom

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../engine/client/EngineClient';
import { mockEngineCalls } from '../engine/client/testing/mockEngineCalls';
import { EngineError } from '../engine/errors';
import { getReplyTo, setReplyTo } from '../engine/replyTarget';
import { createStore } from '../engine/store';
import type { EngineValues } from '../shell/engineState/types';
import { createComposerState, setDraft } from './composerState';
import { createSending } from './createSending';
import { getDraftKey } from './drafts/persistDrafts';
import { readDraft } from './drafts/storedText';
import type { OutboxInput, OutboxItem, OutboxValues } from './outbox/types';
import type { ComposerParts, PendingAttachment } from './types';

const threadId = 'a-main';
const picture = { kind: 'image', name: 'cat.png', path: 'attachments/1.png' } as const;

/**
 * Builds the sending code over plain stores and spies. Tests change state through the returned
 * `engine` and `outbox`, and the code under test reads the same state through `parts`.
 */
function makeSending() {
  const engine = createStore({
    selection: { botId: 'a', threadId },
    busy: false,
    sending: false,
    livePhase: 'open',
    selectedQueued579: [],
  } as unknown as EngineValues);
  const outbox = createStore({
    offline: false,
    ready: true,
    browserOnline: true,
    items: [],
  } as unknown as OutboxValues);
  // By default each call succeeds, so a test overrides just the one it is about. The same spies go
  // into both the engine and the outbox, and back to the test for its assertions.
  const calls = {
    sendMessage: vi.fn(async (..._message: unknown[]): Promise<unknown> => null),
    queueMessage579: vi.fn(async (..._message: unknown[]): Promise<unknown> => null),
    uploadAttachment: vi.fn(async () => picture),
    enqueue: vi.fn(async (input: OutboxInput, _onStored?: () => void) => input as OutboxItem),
    saveInFlight: vi.fn(() => true),
    acknowledge: vi.fn(async () => {}),
    markNetworkError: vi.fn(),
    unqueue579: vi.fn(async () => true),
  };
  const { uploadAttachment } = calls;
  const api = mockEngineCalls(new EngineClient(), { uploadAttachment });
  const composer = createComposerState();
  // `readGate` returns this very object, so a test can flip a field after the sending code has
  // been created.
  const gate = { hasNoModel: false, isStarterBlocked: false };
  const draft = () => composer.get().drafts[threadId];
  const parts = {
    engine: { ...engine, ...calls, api, clearSendError: vi.fn(), loopbackEngine: true },
    outbox: { ...outbox, ...calls },
    composer,
    readGate: () => gate,
    scrollFeedToEnd: vi.fn(),
  } as unknown as ComposerParts;
  // Appends a file to the thread, so calling it twice leaves two. It is `local`, meaning not
  // uploaded, unless `values` says otherwise.
  const choose = (uploadId: string, values: Partial<PendingAttachment> = {}) =>
    composer.set(({ files }) => ({
      files: {
        [threadId]: [
          ...(files[threadId] ?? []),
          { uploadId, file: new File(['x'], 'cat.png'), status: 'local', ...values },
        ],
      },
    }));
  return {
    ...calls,
    engine,
    outbox,
    composer,
    gate,
    choose,
    sending: createSending(parts, () => true),
    write: (text: string) => setDraft(composer, threadId, text),
    draft,
    // Reads the copy on the device, while `draft` reads the composer. The two differ while a
    // queued message is being taken back.
    readStoredDraft: () => readDraft(getDraftKey(parts.engine, threadId) ?? ''),
  };
}

let test: ReturnType<typeof makeSending>;
// A new instance per test also resets the state kept inside the sending code: the last rejected
// id, the threads being submitted and the number of running deliveries.
beforeEach(() => {
  test = makeSending();
});
// The reply target is module state that `makeSending` does not recreate, so it would leak into the
// next test.
afterEach(() => setReplyTo(null));

/**
 * Has to count as a refusal and not as a lost connection. Otherwise the message would go to the
 * outbox instead of back into the text field.
 */
const refusal = new EngineError('too large', 413);
const sendIds = () => test.sendMessage.mock.calls.map(([, sendId]) => sendId);

it('saves the message on the device before clearing the composer', async () => {
  // Runs in the middle of the delivery. An assertion that fails here is caught by `sendNow`, but
  // the test still fails, because `typed since` is then not written and the last check misses it.
  test.sendMessage.mockImplementationOnce(async () => {
    expect(test.saveInFlight).toHaveBeenCalledOnce();
    expect(test.draft()).toBe('');
    test.write('typed since');
  });
  test.write('hello');
  await test.sending.submit();
  expect(test.sendMessage).toHaveBeenCalledOnce();
  expect(test.acknowledge).toHaveBeenCalledWith(sendIds());
  // The composer is cleared before the send, and `isCleared` turns the second clearing after
  // success into a no-op. Without that guard this later text would be at risk.
  expect(test.draft()).toBe('typed since');
});

it('sends the text as it was when Send was pressed, and keeps what was typed since', async () => {
  test.write('hello, typed since');
  // The submitted draft takes precedence over the one in the composer. Only `hello` is sent, and
  // clearing takes just that prefix away from `hello, typed since`.
  await test.sending.submit({ botId: 'a', threadId, draft: 'hello' });
  expect(test.sendMessage.mock.calls.map(([text]) => text)).toEqual(['hello']);
  expect(test.draft()).toBe(', typed since');
});

it('restores a rejected message to the composer, and resends it under the same id', async () => {
  setReplyTo({ threadId, messageId: 'm1', author: 'Tolva', text: 'Which one?' });
  test.choose('u1', { status: 'ready', uploaded: picture });
  test.sendMessage.mockImplementationOnce(async () => {
    // The composer is already empty at this point, so restoring has to join two texts: the
    // rejected one first, then this one.
    test.write('typed since');
    throw refusal;
  });
  test.write('hello');
  await test.sending.submit();
  expect(test.draft()).toBe('hello\n\ntyped since');
  expect(test.composer.get().files[threadId]).toHaveLength(1);
  expect(getReplyTo()?.messageId).toBe('m1');

  // The send id is reused if thread, text and upload ids all match the rejected message. The
  // restored draft now has two parts, so it is set back to exactly `hello`; the file is still
  // there.
  test.write('hello');
  await test.sending.submit();
  // The second attempt succeeded, which cleared the file and the reply target and forgot the
  // rejected id.
  test.write('hello');
  await test.sending.submit();
  const [first, again, other] = sendIds();
  expect(again).toBe(first);
  // The same text sent again on purpose is a new message.
  expect(other).not.toBe(first);
  expect(test.sendMessage.mock.calls[1]?.[3]).toMatchObject({ replyToId: 'm1' });
  expect(test.sendMessage.mock.calls[2]?.[3]).toMatchObject({ replyToId: null });
});

it('moves a message to the outbox when the engine does not respond', async () => {
  // This error must count as temporary. The thread is open, so any other error would give
  // `refused` and put the text back into the composer.
  test.sendMessage.mockRejectedValueOnce(new EngineError('gone', 0, undefined, true));
  test.write('hello');
  await test.sending.submit();
  const [stored] = test.enqueue.mock.lastCall ?? [];
  // The failed direct send already counts as the first attempt, and the id stays the same, so both
  // attempts can be recognised as one message.
  expect(stored).toMatchObject({ sendId: sendIds()[0], text: 'hello', attempts: 1 });
  expect(test.markNetworkError).toHaveBeenCalled();
  expect(test.draft()).toBe('');
});

it('queues a message behind one that is still being sent', async () => {
  let respond = () => {};
  // Keeps the first delivery running until `respond` is called.
  test.sendMessage.mockReturnValueOnce(
    new Promise<void>((resolve) => {
      respond = resolve;
    }),
  );
  test.write('first');
  const first = test.sending.submit();
  // `submit` awaits several steps before it sends, so the test has to wait until the first message
  // has reached the engine.
  await vi.waitFor(() => expect(test.sendMessage).toHaveBeenCalled());
  test.write('second');
  // The thread accepts this submission because the first message was saved in flight, which ends
  // its `submitting` entry early. The delivery still running then forces this one into the outbox.
  await test.sending.submit();
  respond();
  await first;
  expect(test.enqueue.mock.calls.map(([{ text }]) => text)).toEqual(['second']);

  // No delivery is running any more, so from here on the stored items decide. A queued item of the
  // same thread holds back `third`, while a failed one lets `fourth` go directly.
  test.outbox.set({ items: [{ threadId, status: 'queued' } as OutboxItem] });
  test.write('third');
  await test.sending.submit();
  test.outbox.set({ items: [{ threadId, status: 'failed' } as OutboxItem] });
  test.write('fourth');
  await test.sending.submit();
  expect(test.enqueue).toHaveBeenCalledTimes(2);
  expect(test.sendMessage).toHaveBeenCalledTimes(2);
});

it('queues a message behind one that is still being stored', async () => {
  let store = (_item: OutboxItem) => {};
  test.enqueue.mockReturnValueOnce(
    new Promise<OutboxItem>((resolve) => {
      store = resolve;
    }),
  );
  test.outbox.set({ offline: true });
  test.write('first');
  const first = test.sending.submit();
  await vi.waitFor(() => expect(test.enqueue).toHaveBeenCalled());
  // The connection is back and `items` is still empty, so the unfinished delivery of `first` is
  // the one thing that makes `second` wait.
  test.outbox.set({ offline: false });
  test.write('second');
  await test.sending.submit();
  store({} as OutboxItem);
  await first;
  expect(test.enqueue.mock.calls.map(([{ text }]) => text)).toEqual(['first', 'second']);
  expect(test.sendMessage).not.toHaveBeenCalled();
});

it('sends in one chat while a file of another one is still being uploaded', async () => {
  // This upload never finishes, so the first submission stays in `prepareFiles`. It has not
  // reached `deliver` and therefore does not count as a running delivery.
  test.uploadAttachment.mockReturnValueOnce(new Promise(() => {}));
  test.choose('u1');
  // Not awaited, because this promise never settles.
  void test.sending.submit();
  await vi.waitFor(() => expect(test.uploadAttachment).toHaveBeenCalled());
  test.engine.set({ selection: { botId: 'b', threadId: 'b-main' } });
  setDraft(test.composer, 'b-main', 'hello');
  await test.sending.submit();
  expect(test.sendMessage.mock.calls.map(([text]) => text)).toEqual(['hello']);
});

it('queues a message behind the running turn, even if that ends during the upload', async () => {
  test.engine.set({ busy: true });
  test.uploadAttachment.mockImplementationOnce(async () => {
    // The turn ends before the message is sent. `submitMessage` has read the busy state before the
    // upload, so the message still goes behind the turn.
    test.engine.set({ busy: false });
    return picture;
  });
  test.choose('u1');
  await test.sending.submit();
  // The text may be empty here because a file is enough; a submission stops only when both are
  // missing.
  expect(test.queueMessage579).toHaveBeenCalledWith(
    '',
    expect.any(String),
    [picture],
    expect.objectContaining({ threadId }),
  );
});

it('queues a message behind the running turn, even if the connection has just returned', async () => {
  test.engine.set({ busy: true });
  test.outbox.set({ offline: true });
  test.write('hello');
  const submitted = test.sending.submit();
  // `submit` has run up to its first await, so it has noted the busy turn while offline. The
  // delivery reads the connection later and finds it restored, so nothing goes to the outbox.
  test.outbox.set({ offline: false });
  await submitted;
  expect(test.queueMessage579.mock.calls.map(([text]) => text)).toEqual(['hello']);
  expect([test.sendMessage, test.enqueue].flatMap((call) => call.mock.calls)).toEqual([]);
});

it('removes only the sent text and files from the composer', async () => {
  // Changes the composer while the upload is running. The message was read before that, so neither
  // the new text nor `u2` belongs to it.
  test.uploadAttachment.mockImplementationOnce(async () => {
    test.write('written during the upload');
    test.choose('u2');
    return picture;
  });
  test.choose('u1');
  test.write('look');
  await test.sending.submit();
  expect(test.sendMessage).toHaveBeenCalledWith('look', ...Array(3).fill(expect.anything()));
  expect(test.draft()).toBe('written during the upload');
  expect(test.composer.get().files[threadId]).toMatchObject([{ uploadId: 'u2' }]);
});

it('stores an offline message with its files, and keeps the draft when storing fails', async () => {
  test.outbox.set({ offline: true });
  // A missing model does not block sending while offline, since the message is just stored.
  test.gate.hasNoModel = true;
  test.choose('u1');
  test.write('look');
  // The file is not uploaded, so the message cannot be saved in flight and the composer is not
  // cleared in advance. When storing fails, the draft is simply still there.
  test.enqueue.mockRejectedValueOnce(new Error('quota'));
  await test.sending.submit();
  expect(test.composer.get().queueError).toContain('Draft kept.');
  expect(test.draft()).toBe('look');

  // The retry uses the same draft and file. It resets `queueError` at its start, before the
  // outcome is known.
  await test.sending.submit();
  const [stored] = test.enqueue.mock.calls.at(-1) ?? [];
  expect(stored?.attachments).toMatchObject([{ uploadId: 'u1', name: 'cat.png', size: 1 }]);
  // Offline, a file is only checked for being readable; its content goes to the outbox instead of
  // the engine.
  expect(test.uploadAttachment).not.toHaveBeenCalled();
  expect(test.composer.get()).toMatchObject({ queueError: null, files: { [threadId]: [] } });
  expect(test.draft()).toBe('');
});

it('clears the composer as soon as an offline message is stored', async () => {
  test.outbox.set({ offline: true });
  test.choose('u1');
  test.write('look');
  test.enqueue.mockImplementationOnce(async (input, onStored) => {
    expect(test.draft()).toBe('look');
    // `deliver` hands the clearing function on as `onStored`. It empties the composer before
    // `enqueue` resolves, so text typed in between survives the second call after delivery.
    onStored?.();
    expect(test.draft()).toBe('');
    test.write('typed since');
    return input as OutboxItem;
  });
  await test.sending.submit();
  expect(test.draft()).toBe('typed since');
});

it('names a file that can no longer be read, and sends nothing', async () => {
  const lost = new File(['x'], 'moved.pdf');
  // Makes reading fail as it does for a file that was moved or deleted after it was chosen. The
  // upload error alone would look like a connection problem.
  vi.spyOn(lost, 'slice').mockImplementation(() => {
    throw new DOMException('gone', 'NotFoundError');
  });
  test.uploadAttachment.mockRejectedValueOnce(new EngineError('gone', 0));
  test.choose('u1', { file: lost });
  test.write('look');
  await test.sending.submit();
  expect(test.composer.get().attachmentError?.text).toContain('moved.pdf');
  // `prepareFiles` returned false, so the submission ended before `deliver` and before any
  // clearing.
  expect([test.sendMessage, test.enqueue].flatMap((call) => call.mock.calls)).toEqual([]);
  expect(test.draft()).toBe('look');
});

it('moves a queued follow-up back into the composer, in front of the draft', async () => {
  const item = { queueId: 'q', botId: 'a', threadId, text: 'earlier', where: 'engine' } as const;
  test.write('half a th');
  test.unqueue579.mockImplementationOnce(async () => {
    // The joined text must be on the device before the message leaves the queue, or closing the
    // page at this moment would lose it.
    expect(test.readStoredDraft()).toBe('earlier\n\nhalf a th');
    return false;
  });
  await test.sending.editQueued(item);
  // The engine no longer had the message, so the stored copy is written back without `earlier`.
  expect([test.draft(), test.readStoredDraft()]).toEqual(['half a th', 'half a th']);
  await test.sending.editQueued({ ...item, attachments: [picture] });
  expect(test.draft()).toBe('earlier\n\nhalf a th');
  // The id is built from the queue id and the position of the file. Taking the same message back
  // twice replaces its files instead of adding them again.
  expect(test.composer.get().files[threadId]).toMatchObject([
    { uploadId: 'q579:q:0', status: 'ready', uploaded: picture },
  ]);
});
