// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createStore } from '../../engine/store';
import { connectedEngine } from '../../shell/engineState/testEngine';
import { runCleanups } from '../../shell/engineState/watch';
import { createComposerState, setDraft } from '../composerState';
import { persistDrafts } from './persistDrafts';
import { restoreOldDrafts } from './restoreOldDrafts';
import { draftKey, readDraft } from './storedText';

beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
  // Only these two timers are replaced, so the delayed saving can be stepped through while
  // promises and other timers work as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

describe('drafts', () => {
  // Lists the texts of the drafts in local storage. Entries ending in `.edits` share the prefix
  // but are not drafts, so they are left out.
  const stored = () =>
    Object.entries({ ...window.localStorage })
      .filter(([key]) => key.startsWith('tolva.draft.v1') && !key.endsWith('.edits'))
      .map(([, text]) => JSON.parse(text).v);

  // Acts as a page load: a new engine and an empty composer over whatever storage holds. `stop`
  // ends both parts, as leaving the page would.
  async function openChat() {
    const { engine } = await connectedEngine();
    const composer = createComposerState();
    const stops = [persistDrafts(engine, composer), restoreOldDrafts({ engine, composer })];
    return { engine, composer, stop: () => runCleanups(stops) };
  }

  it('are restored after a reload, each in its own thread', async () => {
    const first = await openChat();
    setDraft(first.composer, 'a-main', 'half a thou');
    // Saving waits 300 ms after a change: nothing is stored at 299 ms, and one more millisecond
    // writes the draft.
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
    // At first only the draft of the open thread is loaded. The other one follows when its thread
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
    // Same values as before, but without a session. Spreading this store over the engine replaces
    // its state and leaves the first engine unchanged.
    const values = createStore({ ...first.engine.get(), session: null as typeof session });
    const composer = createComposerState();
    const stop = persistDrafts({ ...first.engine, ...values }, composer);
    expect(composer.get().drafts['a-main']).toBe('before');
    setDraft(composer, 'a-main', 'before and after');
    // The session arrives after the draft was edited. Loading the stored `before` again at this
    // point would overwrite the newer text.
    values.set({ session });
    setDraft(composer, 'a-main', 'before and after that');
    stop();
    // A single entry shows that the draft has the same key with and without the session.
    expect(stored()).toEqual(['before and after that']);
  });

  it('are also saved for a thread that is not open', async () => {
    const { composer, stop } = await openChat();
    setDraft(composer, 'b-main', 'came back from the queue');
    setDraft(composer, 'a-main', 'and one for here');
    vi.advanceTimersByTime(300);
    // Sorted because the order of keys in local storage is not defined.
    expect(stored().sort()).toEqual(['and one for here', 'came back from the queue']);
    stop();
  });

  it('are kept after signing out, under a key without the name of the account', async () => {
    // Belongs to another account, so opening the chat must neither show it nor move it.
    const ofAda = draftKey('session-Laptop.Ada', 'z/z-main');
    window.localStorage.setItem(ofAda, '{"v":"of Ada"}');
    window.localStorage.setItem(draftKey('session-Laptop', 'a/a-main'), '{"v":"from before"}');
    const { engine, composer, stop } = await openChat();
    expect(composer.get().drafts['a-main']).toBe('from before');
    setDraft(composer, 'b-main', 'of somebody who leaves');
    await engine.logout();
    stop();
    expect(stored().sort()).toEqual(['from before', 'of Ada', 'of somebody who leaves']);
    // The draft `from before` is still stored but no longer under a key with `Laptop`, so it was
    // moved. The entry of the other account kept its old key.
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
    // Nothing is watching the composer now. The next `persistDrafts` gets the same composer and
    // has to save this text rather than replace it with the stored `typed`.
    setDraft(composer, 'a-main', 'typed and dictated');
    const end = persistDrafts(engine, composer);
    window.dispatchEvent(new Event('pagehide'));
    expect(stored()).toEqual(['typed and dictated']);
    end();
  });

  // Each row gives the title, what the second tab leaves in its text field, and what a tab opened
  // afterwards finds.
  it.each([
    ['typed other text', 'of the second', 'of the second'],
    ['sent its text', '', undefined],
  ])('stay in their tab if another one has %s', async (_, typedThere, inNewTab) => {
    // Session storage belongs to one tab and local storage is shared, so swapping the former
    // switches tabs. An empty record is a new tab, and a saved copy is a reload.
    const openTab = (tab: Record<string, string>) => {
      window.sessionStorage.clear();
      for (const [key, value] of Object.entries(tab)) window.sessionStorage.setItem(key, value);
      return openChat();
    };
    const first = await openTab({});
    setDraft(first.composer, 'a-main', 'of the first');
    first.stop();
    const firstTab = { ...window.sessionStorage };

    const second = await openTab({});
    expect(second.composer.get().drafts['a-main']).toBe('of the first');
    setDraft(second.composer, 'a-main', typedThere);
    second.stop();

    // The first tab gets its own text back, although the second tab has changed the shared draft
    // since.
    const reloaded = await openTab(firstTab);
    expect(reloaded.composer.get().drafts['a-main']).toBe('of the first');
    // Clearing the text here must not delete what the other tab stored: the last tab still finds
    // `of the second` in the first case and no draft in the second.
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
    // The timer is not advanced after clearing, so the deletion must happen at once. Otherwise a
    // sent text could come back after a quick reload.
    expect(stored()).toEqual([]);
    stop();
  });
});

it('reads an invalid stored draft as empty', () => {
  const key = draftKey('', 'bot/thread');
  // The slash between bot and thread is percent-encoded in the key.
  expect(key).toBe('tolva.draft.v1.anon.bot%2Fthread');
  // Covers valid JSON that is not an object, an object whose `v` is not a string, and text that
  // does not parse.
  for (const foreign of ['7', '{"v":7}', '{']) {
    window.localStorage.setItem(key, foreign);
    expect(readDraft(key)).toBe('');
  }
});
