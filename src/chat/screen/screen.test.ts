// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createComposerState, setDraft } from '../../composer';
import { getAnnouncementText } from '../../content/markdown/text/getAnnouncementText';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { normalizeConfig } from '../../engine/records/config';
import { normalizeLease } from '../../engine/records/lease';
import type { Attachment } from '../../engine/records/types';
import { getReplyTo, setReplyTo } from '../../engine/replyTarget';
import { createStore } from '../../engine/store';
import {
  connectedEngine,
  makeBot,
  makeMessage,
  makeThread,
} from '../../shell/engineState/testEngine';
import { pendingChatText } from '../../shell/stores/pendingChatText';
import type { ChatParts } from '../ChatParts';
import { createEngineWithMessages, makeChatParts } from '../testing/testChat';
import { askAboutText } from './askAboutText';
import { draftKey, readDraft } from './drafts';
import { getThreadLabel } from './getThreadLabel';
import { isReadAloud } from './isReadAloud';
import { listenToChatEvents } from './listenToChatEvents';
import { onFinishedAnswer } from './onFinishedAnswer';
import { persistDraftFiles } from './persistDraftFiles';
import { persistDrafts } from './persistDrafts';
import { quoteReply } from './quoteReply';
import { getThreadUrl } from './shareThread';
import { findBusyTeammates } from './teammates';

// Covers the small modules behind the chat screen, from stored drafts and files to quotes, labels
// and links. The tests of stored data imitate a reload by stopping an effect and starting it on a
// fresh composer while the browser storage stays. In them localStorage stands for what tabs share
// and sessionStorage for what belongs to one tab. Other tests send events or messages through a
// test engine, or call plain functions and compare what they return.
beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
  // Fake timers let a test step to the exact millisecond at which a draft is saved. Promises are
  // not faked, so awaiting the engine still works.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
  setReplyTo(null);
});

describe('drafts', () => {
  // Reads the texts of all stored drafts, whatever account or thread their keys name. The order is
  // that of localStorage, so tests with several drafts sort the result first.
  const stored = () =>
    Object.entries({ ...window.localStorage })
      .filter(([key]) => key.startsWith('tolva.draft.v1'))
      .map(([, text]) => JSON.parse(text).v);

  // Acts as a page load: engine and composer are new, so a draft that shows up has come from
  // storage. Call `stop` before the next load, as a page that is gone has no running effect.
  async function openChat() {
    const { engine } = await connectedEngine();
    const composer = createComposerState();
    return { engine, composer, stop: persistDrafts(engine, composer) };
  }

  it('are restored after a reload, each in its own thread', async () => {
    const first = await openChat();
    setDraft(first.composer, 'a-main', 'half a thou');
    // The draft is written 300 ms after the change: nothing is stored at 299 ms, and the text is
    // there one step later.
    vi.advanceTimersByTime(299);
    expect(stored()).toEqual([]);
    vi.advanceTimersByTime(1);
    expect(stored()).toEqual(['half a thou']);
    setDraft(first.composer, 'a-main', 'half a thought');
    // Leaving the thread or the page saves the draft at once.
    first.engine.selectThread('b', 'b-main');
    setDraft(first.composer, 'b-main', 'for the other');
    window.dispatchEvent(new Event('pagehide'));
    first.stop();

    const second = await openChat();
    // Just the draft of the open thread has been loaded. The one of b-main follows when its thread
    // is selected.
    expect(second.composer.get().drafts).toEqual({ 'a-main': 'half a thought' });
    second.engine.selectThread('b', 'b-main');
    expect(second.composer.get().drafts['b-main']).toBe('for the other');
    second.stop();
  });

  it('are restored while the engine is offline, and kept when it is back', async () => {
    const first = await openChat();
    setDraft(first.composer, 'a-main', 'before');
    first.stop();

    // The next page cannot reach the engine and uses the account that the device remembers.
    const { session } = first.engine.get();
    // Copies the engine's state without the session. Spread over the engine below, the methods of
    // this store take the place of the engine's own, so values.set can bring the session back
    // later.
    const values = createStore({ ...first.engine.get(), session: null as typeof session });
    const composer = createComposerState();
    const stop = persistDrafts({ ...first.engine, ...values }, composer);
    expect(composer.get().drafts['a-main']).toBe('before');
    setDraft(composer, 'a-main', 'before and after');
    values.set({ session });
    setDraft(composer, 'a-main', 'before and after that');
    stop();
    // A single entry shows that the texts typed without and with a session went to the same key.
    expect(stored()).toEqual(['before and after that']);
  });

  it('are also saved for a thread that is not open', async () => {
    const { composer, stop } = await openChat();
    // b-main is not open here, so saving must not be limited to the selected thread.
    setDraft(composer, 'b-main', 'came back from the queue');
    setDraft(composer, 'a-main', 'and one for here');
    vi.advanceTimersByTime(300);
    expect(stored().sort()).toEqual(['and one for here', 'came back from the queue']);
    stop();
  });

  it('are kept after signing out, under a key without the name of the account', async () => {
    // This account name begins with the name of the account in use, session-Laptop. Matching keys
    // by their beginning alone could therefore take this draft too.
    const ofAda = draftKey('session-Laptop.Ada', 'z/z-main');
    window.localStorage.setItem(ofAda, '{"v":"of Ada"}');
    window.localStorage.setItem(draftKey('session-Laptop', 'a/a-main'), '{"v":"from before"}');
    const { engine, composer, stop } = await openChat();
    expect(composer.get().drafts['a-main']).toBe('from before');
    setDraft(composer, 'b-main', 'of somebody who leaves');
    await engine.logout();
    stop();
    expect(stored().sort()).toEqual(['from before', 'of Ada', 'of somebody who leaves']);
    // The draft of session-Laptop has moved to a key without that name, while the entry of the
    // other account keeps its key.
    expect(Object.keys(localStorage).filter((key) => key.includes('Laptop'))).toEqual([ofAda]);

    const back = await openChat();
    back.engine.selectThread('b', 'b-main');
    expect(back.composer.get().drafts['b-main']).toBe('of somebody who leaves');
    back.stop();
  });

  it('are saved if they changed while another screen replaced the chat', async () => {
    const { engine, composer, stop } = await openChat();
    setDraft(composer, 'a-main', 'typed');
    stop();
    // The composer outlives the effect and changes while nothing saves it. The next start gets the
    // same composer, whose newer text must win over the stored "typed".
    setDraft(composer, 'a-main', 'typed and dictated');
    const end = persistDrafts(engine, composer);
    window.dispatchEvent(new Event('pagehide'));
    expect(stored()).toEqual(['typed and dictated']);
    end();
  });

  // Both cases run the same steps and differ in what the second tab leaves behind: a text of its
  // own, or nothing. The last column is what a new tab finds after the first tab has cleared its
  // draft.
  it.each([
    ['typed other text', 'of the second', 'of the second'],
    ['sent its text', '', undefined],
  ])('stay in their tab if another one has %s', async (_, typedThere, inNewTab) => {
    // Clearing and refilling sessionStorage switches tabs, while localStorage carries on as their
    // common storage. An empty object opens a new tab.
    const openTab = (tab: Record<string, string>) => {
      window.sessionStorage.clear();
      for (const [key, value] of Object.entries(tab)) window.sessionStorage.setItem(key, value);
      return openChat();
    };
    const first = await openTab({});
    setDraft(first.composer, 'a-main', 'of the first');
    first.stop();
    // A copy is needed because the next openTab clears the storage.
    const firstTab = { ...window.sessionStorage };

    const second = await openTab({});
    expect(second.composer.get().drafts['a-main']).toBe('of the first');
    setDraft(second.composer, 'a-main', typedThere);
    second.stop();

    const reloaded = await openTab(firstTab);
    // The reloaded tab gets its own text back, although the second tab has replaced or cleared the
    // draft since.
    expect(reloaded.composer.get().drafts['a-main']).toBe('of the first');
    // Clearing the draft here must leave the text of the other tab alone, so "of the second"
    // survives in the first case.
    setDraft(reloaded.composer, 'a-main', '');
    reloaded.stop();
    const last = await openTab({});
    expect(last.composer.get().drafts['a-main']).toBe(inNewTab);
    last.stop();
  });

  it('are deleted when the text field is cleared', async () => {
    const { composer, stop } = await openChat();
    setDraft(composer, 'a-main', 'send me');
    vi.advanceTimersByTime(300);
    setDraft(composer, 'a-main', '');
    // No time has passed since the field was cleared: deleting does not wait for the 300 ms that
    // saving takes.
    expect(stored()).toEqual([]);
    stop();
  });
});

it('restores the uploaded files of a draft after a reload, until they are removed', async () => {
  // Each page has a new composer, so a file it lists has come from storage.
  const openPage = async () => {
    const parts = makeChatParts(await connectedEngine());
    return { ...parts, stop: persistDraftFiles(parts) };
  };
  const files = ({ composer }: ChatParts) =>
    composer.get().files['a-main']?.map(({ file, status }) => [file.name, file.type, status]);
  // A file with an upload result is ready, and one without is still uploading.
  const choose = (name: string, uploaded?: Attachment) => ({
    uploadId: name,
    file: new File(['x'], name, { type: 'text/plain' }),
    status: uploaded ? ('ready' as const) : ('uploading' as const),
    uploaded,
  });
  const first = await openPage();
  const uploaded = { kind: 'file', name: 'plan.txt', path: '/f/1', mime: 'text/plain' } as const;
  const chosen = [choose('plan.txt', uploaded), choose('late.txt')];
  first.composer.set({ files: { 'a-main': chosen } });
  first.stop();
  const otherTab = { ...window.sessionStorage };

  const second = await openPage();
  // late.txt has no uploaded attachment to refer to, so it is left out.
  expect(files(second)).toEqual([['plan.txt', 'text/plain', 'ready']]);
  // Visiting another thread in between does not restore the file twice.
  second.engine.selectThread('b', 'b-main');
  expect(second.composer.get().files['b-main']).toBeUndefined();
  second.engine.selectThread('a', 'a-main');
  expect(files(second)).toHaveLength(1);
  // The removal has to be stored as well. The next page then has no entry for the thread, which
  // `files` shows as undefined.
  second.composer.set({ files: { 'a-main': [] } });
  second.stop();
  const third = await openPage();
  expect(files(third)).toBeUndefined();
  third.stop();

  // The copy dates from before the removal. With it back in place the file appears again, so a
  // removal in one tab does not reach another.
  Object.assign(window.sessionStorage, otherTab);
  const ofOtherTab = await openPage();
  expect(files(ofOtherTab)).toHaveLength(1);
  ofOtherTab.stop();
});

it('writes text from other screens into the open thread', async () => {
  const test = await connectedEngine();
  const parts = makeChatParts(test);
  const stop = listenToChatEvents(parts);
  const send = (name: string, detail: unknown) =>
    window.dispatchEvent(new CustomEvent(name, { detail }));
  // The insert event applies to a-main and the later ones to b-main, because each is handled for
  // the thread open at that moment. Inserting appends after a blank line, while a suggestion
  // replaces the draft of the open thread.
  setDraft(parts.composer, 'a-main', 'My list:  ');
  send('tolva:composer-insert-seq70', { text: 'milk' });
  test.engine.selectThread('b', 'b-main');
  send('tolva:suggest-prompt', 'Plan my week');
  send('tolva:canvas-context-seq77', { context: '{"x":1}', artifactTitle: 'Sum', summary: 'x: 1' });
  expect(parts.composer.get().drafts).toEqual({
    'a-main': 'My list:\n\nmilk',
    'b-main': 'Plan my week',
  });
  expect(parts.composer.get().canvasContexts['b-main']?.summary).toBe('x: 1');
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
  // The start itself inserts the text that is waiting in the store. The second text arrives
  // through the subscription.
  const stop = listenToChatEvents(parts);
  pendingChatText.set({ text: 'And the other one' });
  const draft = 'milk\n\nDelete the routine\n\nAnd the other one';
  expect(parts.composer.get().drafts['a-main']).toBe(draft);
  stop();
  // Starts and stops at once. The store was emptied by the first listener, so the draft stays as
  // it is.
  listenToChatEvents(parts)();
  expect(parts.composer.get().drafts['a-main']).toBe(draft);
});

it('adds text to the draft of the main chat if the open thread is read-only', async () => {
  const test = await connectedEngine();
  const parts = makeChatParts(test);
  // Maps an expected text to the action that writes it. For the quote the key is the complete
  // draft, for the others the part that follows "My list".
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
    // Each round must open b-old again, because writing has switched to b-main in the round
    // before.
    test.engine.selectThread('b', 'b-old');
    run();
    expect(test.engine.get().selection?.threadId).toBe('b-main');
    const draft = text.includes('My list') ? text : `My list\n\n${text}`;
    expect(parts.composer.get().drafts).toEqual({ 'b-main': draft });
  }
  // The question was asked in b-old but its draft is in b-main, so no reply to m1 may remain set.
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
  emitPageEvent('tolva:canvas-context-seq77', {
    context: '{"x":1}',
    artifactTitle,
    summary: 'x: 1',
  });
  // A context goes out with the next message of its thread. A read-only thread has none, so the
  // context is dropped and the user stays where they are.
  expect(composer.get().canvasContexts).toEqual({});
  expect(test.engine.get().selection?.threadId).toBe('b-old');
  emitPageEvent('tolva:canvas-action-seq77', { label: 'Hotel Lisboa', value: null, artifactTitle });
  // The handler loads a module before it writes, hence the wait. The heal event below needs none.
  await vi.waitFor(() => expect(composer.get().drafts['b-main']).toContain('Hotel Lisboa'));
  open();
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
  // Text from a read-only thread waits in the draft until the user sends it.
  expect(quickSend).not.toHaveBeenCalled();
  for (const end of ends) end();
});

it('quotes the selected text before the draft and replies to its message', async () => {
  const parts = makeChatParts(await connectedEngine());
  setDraft(parts.composer, 'a-main', 'why?');
  const quoted = { text: 'It rains', messageId: 'm1' };
  askAboutText(parts, quoted);
  // Asking twice about the same text must leave one quote before "why?".
  askAboutText(parts, quoted);
  expect(parts.composer.get().drafts['a-main']).toBe('> It rains\n\nwhy?');
  expect(getReplyTo()).toMatchObject({ threadId: 'a-main', messageId: 'm1', author: 'a' });
});

// In the second case the line end becomes \n, the spaces after "one" and the final no-break space
// go, and four line breaks shrink to two. The space before "two" stays, which gives two spaces
// after its mark, and the blank line gets a bare ">". In the third case 1300 characters are cut to
// 1200, of which the ellipsis is one.
it.each([
  [' \r\n\t', ''],
  ['one  \r\n\n\n\n two\u00a0', '> one\n>\n>  two\n\n'],
  ['x'.repeat(1300), `> ${'x'.repeat(1199)}…\n\n`],
])('formats %j as a quote', (text, quote) => expect(quoteReply(text)).toBe(quote));

it('reads an invalid stored draft as empty', () => {
  const key = draftKey('', 'bot/thread');
  // An empty account name is written as "anon", and the slash between bot and thread is escaped.
  expect(key).toBe('tolva.draft.v1.anon.bot%2Fthread');
  // These are valid JSON that is no object, an object whose `v` is not a string, and broken JSON.
  // None of them may throw.
  for (const foreign of ['7', '{"v":7}', '{']) {
    window.localStorage.setItem(key, foreign);
    expect(readDraft(key)).toBe('');
  }
});

it('announces each new answer once, as plain text', async () => {
  const { engine, page } = await createEngineWithMessages([makeMessage('old', 1)]);
  const announce = vi.fn();
  const stop = onFinishedAnswer(engine, ({ text }) => announce(getAnnouncementText(text)));
  // The time 2 is later than that of "old", so the message counts as new and not as history that
  // has just loaded.
  const message = makeMessage('new', 2, { text: '**Done.** See [the plan](https://x.example)' });
  const frame = { type: 'message', threadId: 'a-main', message, patch: false } as const;
  // Sending the frame twice must not announce it twice, since its ID is known after the first
  // time.
  page.emit(frame, frame);
  engine.selectThread('b', 'b-main');
  engine.selectThread('a', 'a-main');
  expect(announce.mock.calls).toEqual([['Done. See the plan']]);
  stop();
});

it.each([
  [
    'yes for a bot that reads its answers aloud',
    { speakReplies: true },
    { provider: 'openai' },
    true,
  ],
  [
    'yes if the device reads every answer aloud',
    {},
    { provider: 'system', everyReply: true },
    true,
  ],
  [
    'no if the answer gets a voice note instead',
    {},
    { provider: 'openai', everyReply: true },
    false,
  ],
  [
    'no for a bot excluded from reading aloud',
    { voiceNoteEveryReply: false },
    { everyReply: true },
    false,
  ],
])('decides whether an answer is read aloud: %s', (_case, voice, tts, isRead) => {
  // The provider is "system" unless a case names another. The last case therefore matches the
  // second except for the bot's own setting, which alone turns reading aloud off.
  const config = normalizeConfig({ tts: { provider: 'system', ...tts } });
  expect(
    isReadAloud(makeBot('ada', { voice656: { ...makeBot('ada').voice656, ...voice } }), config),
  ).toBe(isRead);
});

it('shows the title of the open thread, or "Main chat"', async () => {
  const { bots } = await connectedEngine();
  const bot = bots[0] ?? null;
  // `shared` turns the bot into a borrowed one by giving it a lease. Its main thread then has no
  // label at all.
  const line = (threadId: string, title: string, shared = false) =>
    getThreadLabel(bot && { ...bot, shared: shared ? normalizeLease({}) : null }, {
      threadId,
      title,
    });
  expect(getThreadLabel(bot, null)).toBe('Main chat');
  expect(line('a-main', 'Main')).toBe('Main chat');
  expect(line('a-2', 'Taxes')).toBe('Taxes');
  expect(line('a-2', '⚠️ Incidents')).toBe('Problems to look at');
  expect(line('a-2', '')).toBe('Main chat');
  expect(line('a-main', 'Main', true)).toBeNull();
});

it('lists up to four other bots that are busy', async () => {
  const { bots } = await connectedEngine();
  const [bot] = bots;
  if (!bot) throw new Error('no bot');
  // Bot a is busy but is the one being asked about, and c is idle. That leaves b, d, e and f, in
  // the order of the list.
  const many = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => ({ ...bot, id, busy: id !== 'c' }));
  expect(findBusyTeammates(many, 'a').map(({ id }) => id)).toEqual(['b', 'd', 'e', 'f']);
});

it('builds the link to a thread', () => {
  const page = { origin: 'https://tolva.example', pathname: '/app' };
  const selection = { botId: 'a b', threadId: 't&1' };
  // The IDs are escaped: the space becomes "+" and "&" becomes "%26", as a bare "&" would start
  // another parameter.
  expect(getThreadUrl(page, selection)).toBe('https://tolva.example/app?bot=a+b&thread=t%261');
  expect(getThreadUrl(page, null)).toBe('https://tolva.example/app');
});
