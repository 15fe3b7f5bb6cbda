// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setDraft } from '../../composer';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { getReplyTo, setReplyTo } from '../../engine/replyTarget';
import { connectedEngine, makeBot, makeThread } from '../../shell/engineState/testEngine';
import { pendingChatText } from '../../shell/stores/pendingChatText';
import { makeChatParts } from '../testing/testChat';
import { askAboutText } from './askAboutText';
import { listenToChatEvents } from './listenToChatEvents';

// Drives listenToChatEvents through the channels that other screens use, page events and the
// pendingChatText store, and reads the outcome from the composer state. Each test builds its own
// engine and chat parts, starts the listener and stops it at the end. The test engine starts with
// thread a-main open, and selectThread moves on to bot b. A thread with importedFrom counts as
// read-only, so text meant for it has to end up in b-main.
beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
  // With just these two timer functions faked, promises and the dynamic import still settle on
  // their own.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
  // The reply target lives outside the engine, so it would carry over into the next test.
  setReplyTo(null);
});

it('writes text from other screens into the open thread', async () => {
  const test = await connectedEngine();
  const parts = makeChatParts(test);
  const stop = listenToChatEvents(parts);
  const send = (name: string, detail: unknown) =>
    window.dispatchEvent(new CustomEvent(name, { detail }));
  setDraft(parts.composer, 'a-main', 'My list:  ');
  // The spaces at the end of the draft give way to one blank line: "My list:  " plus "milk"
  // becomes "My list:\n\nmilk".
  send('tolva:composer-insert-seq70', { text: 'milk' });
  test.engine.selectThread('b', 'b-main');
  send('tolva:suggest-prompt', 'Plan my week');
  send('tolva:canvas-context-seq77', { context: '{"x":1}', artifactTitle: 'Sum', summary: 'x: 1' });
  expect(parts.composer.get().drafts).toEqual({
    'a-main': 'My list:\n\nmilk',
    'b-main': 'Plan my week',
  });
  expect(parts.composer.get().canvasContexts['b-main']?.summary).toBe('x: 1');
  // An empty context string takes the entry of b-main out of the map instead of storing a blank
  // one.
  send('tolva:canvas-context-seq77', { context: '', artifactTitle: 'Sum', summary: '' });
  expect(parts.composer.get().canvasContexts).toEqual({});
  stop();
  send('tolva:suggest-prompt', 'too late');
  expect(parts.composer.get().drafts['b-main']).toBe('Plan my week');
});

it('inserts text that was written for the chat while another screen was open', async () => {
  const test = await connectedEngine();
  const parts = makeChatParts(test);
  pendingChatText.set({ text: 'Delete the routine' });
  setDraft(parts.composer, 'a-main', 'milk');
  const stop = listenToChatEvents(parts);
  pendingChatText.set({ text: 'And the other one' });
  const draft = 'milk\n\nDelete the routine\n\nAnd the other one';
  expect(parts.composer.get().drafts['a-main']).toBe(draft);
  stop();
  // The listener empties the store before it inserts, so a second start finds nothing to add.
  listenToChatEvents(parts)();
  expect(parts.composer.get().drafts['a-main']).toBe(draft);
});

it('adds text to the draft of the main chat if the open thread is read-only', async () => {
  const test = await connectedEngine();
  const parts = makeChatParts(test);
  const write: Record<string, () => void> = {
    milk: () => emitPageEvent('tolva:composer-insert-seq70', { text: 'milk' }),
    'Plan my week': () => emitPageEvent('tolva:suggest-prompt', 'Plan my week'),
    '> It rains\n\nMy list': () => askAboutText(parts, { text: 'It rains', messageId: 'm1' }),
  };
  const tasks = [makeThread('b-old', { importedFrom: 'Claude' })];
  test.page.emit({ type: 'bot', bot: makeBot('b', { tasks }), tasksPartial: true });
  const stop = listenToChatEvents(parts);
  for (const [text, run] of Object.entries(write)) {
    setDraft(parts.composer, 'b-main', 'My list');
    test.engine.selectThread('b', 'b-old');
    run();
    expect(test.engine.get().selection?.threadId).toBe('b-main');
    // The key of the quote case is already the whole draft, since a quote goes before "My list".
    // The other two texts are appended, even the suggested prompt, which would replace the draft
    // if the open thread were writable.
    const draft = text.includes('My list') ? text : `My list\n\n${text}`;
    expect(parts.composer.get().drafts).toEqual({ 'b-main': draft });
  }
  expect(getReplyTo()).toBeNull();
  stop();
});

it('moves text from a Canvas page in a read-only thread into the draft of the main chat', async () => {
  const test = await connectedEngine();
  const parts = makeChatParts(test);
  const quickSend = vi.spyOn(parts.sending, 'quickSend');
  const sent: unknown[] = [];
  const ends = [
    listenToChatEvents(parts),
    onPageEvent('tolva:canvas-sent-seq77', (outcome) => sent.push(outcome)),
  ];
  const tasks = [makeThread('b-old', { importedFrom: 'Claude' })];
  test.page.emit({ type: 'bot', bot: makeBot('b', { tasks }), tasksPartial: true });
  const open = () => test.engine.selectThread('b', 'b-old');
  const artifactTitle = 'Sum';
  const { composer } = parts;

  open();
  // A context is dropped without leaving b-old, whereas text switches to b-main.
  emitPageEvent('tolva:canvas-context-seq77', {
    context: '{"x":1}',
    artifactTitle,
    summary: 'x: 1',
  });
  expect(composer.get().canvasContexts).toEqual({});
  expect(test.engine.get().selection?.threadId).toBe('b-old');
  emitPageEvent('tolva:canvas-action-seq77', { label: 'Hotel Lisboa', value: null, artifactTitle });
  // The action handler awaits a dynamic import before it inserts, so the draft changes later than
  // the event.
  await vi.waitFor(() => expect(composer.get().drafts['b-main']).toContain('Hotel Lisboa'));
  open();
  // This path has no import to wait for, and a read-only thread reports its outcome without an
  // await, so the checks can follow at once.
  emitPageEvent('tolva:canvas-heal-seq77', { artifactId: 'a', text: 'Fix it' });
  expect(composer.get().drafts['b-main']).toMatch(/Hotel Lisboa\n\nFix it$/);
  // The page reports that the text was not sent.
  expect(sent).toEqual(['action', 'heal'].map((kind) => ({ ok: false, kind })));
  open();
  emitPageEvent('tolva:canvas-picked-seq78', {
    picked: { selector: 'h1', tag: 'h1' },
    artifactTitle,
  });
  expect(Object.keys(composer.get().pickedElements)).toEqual(['b-main']);
  expect(quickSend).not.toHaveBeenCalled();
  for (const end of ends) end();
});
