/*
 * Tests the sandbox frames from the outside, by playing both the page in the iframe and the chat.
 * Messages to the page are caught by a stub of the iframe's `postMessage` and kept in `posted`;
 * answers of the page are dispatched on the window with the nonce found there. Events meant for
 * the chat are collected in `chat`. A test renders a frame, stubs its window, sends `ready` to
 * make the app live and then checks both lists. The clock is fake unless a test switches it back.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { PageChatContext } from '../chatContexts';
import { LiveSandboxFrame, SandboxFrame } from './SandboxHost';
import type { CanvasExports, SandboxFrameProps } from './sandboxTypes';

interface Sent {
  type: string;
  nonce: string;
  [field: string]: unknown;
}

/**
 * Both lists are replaced before each test. Tests that mount a second frame also empty `posted`
 * themselves.
 */
let posted: Sent[] = [];
let chat: { name: string; detail: Record<string, unknown> }[] = [];

/**
 * Finds the iframe by its title, so tests have to render their app with the title "Trip".
 */
const frame = () => screen.getByTitle<HTMLIFrameElement>('Trip');
const block = () => document.querySelector<HTMLElement>('[data-sandbox-seq74]') as HTMLElement;
const postedAs = (type: string) => posted.filter((one) => one.type === `tolva-canvas:${type}`);

/** Sends a message as if it came from the page in the frame. */
function postFromFrame(type: string, fields: object = {}): void {
  // Takes the first nonce found in `posted`. Before the frame has posted one, the message carries
  // undefined, as the first `ready` of an app does.
  const nonce = posted.find((one) => one.nonce)?.nonce;
  const data = { type: `tolva-canvas:${type}`, nonce, ...fields };
  // Origin "null" is what a browser reports for a sandboxed iframe without `allow-same-origin`, so
  // the frame can be told apart only by its window, given here as `source`.
  const source = frame().contentWindow;
  act(() => {
    window.dispatchEvent(new MessageEvent('message', { data, origin: 'null', source }));
  });
}

/**
 * Later props win: the defaults come first, then `props`, then those given to `change`. Each
 * `change` starts again from `props`, so the values of an earlier `change` are not kept.
 */
function show(props: Partial<SandboxFrameProps> = {}, Frame = SandboxFrame) {
  const element = (more: Partial<SandboxFrameProps> = {}) => (
    <I18nProvider>
      <Frame
        html="<script>a</script>"
        title="Trip"
        fallback={<p>Safe copy</p>}
        {...props}
        {...more}
      />
    </I18nProvider>
  );
  const { rerender, unmount } = render(element());
  const page = document.querySelector('iframe')?.contentWindow;
  // The stub can be set only after rendering, when the iframe has a window. An app that is too
  // large has no iframe, hence the check.
  if (page) vi.spyOn(page, 'postMessage').mockImplementation((message) => posted.push(message));
  return { change: (more: Partial<SandboxFrameProps>) => rerender(element(more)), unmount };
}

/** Renders an app and completes its handshake. */
function startApp(props: Partial<SandboxFrameProps> = {}, Frame = SandboxFrame) {
  const shown = show(props, Frame);
  postFromFrame('ready', { caps: ['snapshot', 'pick-mode', 'hydrate'] });
  return shown;
}

/**
 * Cuts off the prefix "tolva:canvas-", which has 13 characters, so "tolva:canvas-heal-seq77" is
 * recorded as "heal-seq77".
 */
const recordChatEvent = (event: Event) =>
  chat.push({ name: event.type.slice(13), detail: (event as CustomEvent).detail });
/**
 * Events that go from the frame to the chat. The answer of the chat, `canvas-sent-seq77`, goes the
 * other way and is dispatched by a test.
 */
const chatEvents = ['action-seq77', 'context-seq77', 'heal-seq77', 'picked-seq78'];

beforeEach(() => {
  vi.useFakeTimers();
  posted = [];
  chat = [];
  // Storage outlives an unmounted component, so without this a test could see what an earlier one
  // left there.
  sessionStorage.clear();
  for (const name of chatEvents) window.addEventListener(`tolva:canvas-${name}`, recordChatEvent);
});
afterEach(() => {
  // Unmounts before the real clock returns, so that timers set on the fake clock are also cleared
  // on it.
  cleanup();
  vi.useRealTimers();
  for (const name of chatEvents)
    window.removeEventListener(`tolva:canvas-${name}`, recordChatEvent);
});

test('holds back page events while another chat is open, then sends the latest context', () => {
  const engine = fakeEngine({
    selection: { botId: 'lent', threadId: 'lent-1' },
    selectedMessages: [],
    threadsSeq70: {},
  });
  // Ties the page to thread "lent-1", whichever thread is selected. Changing the selection of the
  // engine therefore closes and reopens the chat of the page.
  const own = { threadId: 'lent-1', engine: engine.state };
  render(
    inWorkspace(
      <PageChatContext value={own}>
        <LiveSandboxFrame html="<script>own</script>" title="Trip" fallback={null} />
      </PageChatContext>,
      { engine: engine.state },
    ),
  );
  // Rendered without `show`, because the page needs a workspace and a chat context around it. The
  // stub and the load event thus have to be repeated here.
  const page = frame().contentWindow as Window;
  vi.spyOn(page, 'postMessage').mockImplementation((message) => posted.push(message));
  fireEvent.load(frame());
  postFromFrame('ready', { caps: [] });

  act(() => engine.set({ selection: { botId: 'own', threadId: 'own-1' } }));
  // Low values, unlike the 9000 that another test expects to be refused, so that they are not what
  // holds back the action.
  const touch = { sincePress: 5, sinceKey: 5 };
  postFromFrame('context', { context: 'Early' });
  postFromFrame('context', { context: 'Late' });
  postFromFrame('action', { label: 'Book', touch });
  postFromFrame('error', { message: 'broken', line: 2 });
  // The error is shown although the chat is closed; it is the request to the chat that is held
  // back.
  fireEvent.click(screen.getByRole('button', { name: 'Fix in 1 click' }));
  expect(chat).toEqual([]);
  expect(screen.getByText('This page is from another chat. Open it to send.')).toBeTruthy();

  act(() => engine.set({ selection: { botId: 'lent', threadId: 'lent-1' } }));
  // The array must match in length too. So the reopened chat gets "Late" alone: "Early" was
  // replaced by it, and neither the action nor the repair request is sent afterwards.
  expect(chat).toMatchObject([{ name: 'context-seq77', detail: { context: 'Late' } }]);
  expect(screen.queryByText(/another chat/)).toBeNull();
  // The button is still there because the click in the other chat did not count as a request.
  fireEvent.click(screen.getByRole('button', { name: 'Fix in 1 click' }));
  expect(chat.at(-1)?.name).toBe('heal-seq77');
});

test('keeps picking an element until its chat is open, and only then reports it', () => {
  const selection = { botId: 'own', threadId: 'own-1' };
  const engine = fakeEngine({ selection, selectedMessages: [], threadsSeq70: {} });
  const onPicked = vi.fn();
  render(
    inWorkspace(
      <PageChatContext value={{ threadId: 'lent-1', engine: engine.state }}>
        <SandboxFrame
          html="<script>own</script>"
          title="Trip"
          fallback={null}
          pickActive
          onPicked={onPicked}
        />
      </PageChatContext>,
      { engine: engine.state },
    ),
  );
  const page = frame().contentWindow as Window;
  vi.spyOn(page, 'postMessage').mockImplementation((message) => posted.push(message));
  fireEvent.load(frame());
  postFromFrame('ready', { caps: ['pick-mode'] });
  // Presses on the frame first, so that a missing interaction cannot be the reason why a pick is
  // not reported.
  const pick = () => {
    fireEvent.pointerDown(frame());
    postFromFrame('picked', { tag: 'B', selector: '#a', text: 'Pay', outerHtml: '<b>' });
  };
  pick();
  expect([chat.length, onPicked.mock.calls.length]).toEqual([0, 0]);
  expect(screen.getByText('This page is from another chat. Open it to send.')).toBeTruthy();
  // The page is still in pick mode after the refused pick, so the user can pick again without
  // turning it on anew.
  expect(postedAs('pick-mode').at(-1)?.active).toBe(true);

  act(() => engine.set({ selection: { botId: 'lent', threadId: 'lent-1' } }));
  pick();
  expect([chat.length, onPicked.mock.calls.length]).toEqual([1, 1]);
  // `pickActive` stays true in the props, so this last message comes from the reported pick and
  // not from a change by the parent.
  expect(postedAs('pick-mode').at(-1)?.active).toBe(false);
});

// Sends the kinds of event that reach the chat or show an error in other tests. A preview drops
// the error as well, so no alert appears.
test('sends no events of a preview to the chat', () => {
  startApp({ isPreview: true }, LiveSandboxFrame);
  const touch = { sincePress: 5, sinceKey: 5 };
  postFromFrame('action', { label: 'Book', touch });
  postFromFrame('context', { context: 'Two nights' });
  postFromFrame('error', { message: 'broken', line: 2 });
  expect(chat).toEqual([]);
  expect(screen.queryByRole('alert')).toBeNull();
});

test('sends the app to the frame once and limits the frame height to 720px', () => {
  const onModeChange = vi.fn();
  startApp({ html: 'new Chart(a)', sizing: 'auto', onModeChange });
  // A second `ready` from the same page. The list below must still hold one `render` message, so
  // the app is not started twice.
  postFromFrame('ready');
  expect(postedAs('render')).toMatchObject([
    { html: 'new Chart(a)', title: 'Trip', libs: ['chartjs'], theme: 'dark' },
  ]);
  expect(onModeChange.mock.calls).toEqual([
    ['connecting', null],
    ['live', null],
  ]);
  // The height is applied to the iframe because of `sizing: 'auto'`; with the default sizing it
  // gets no inline height.
  postFromFrame('height', { height: 5000 });
  expect(frame().style.height).toBe('720px');
  expect(frame().getAttribute('sandbox')).toBe('allow-scripts');
});

// Each row holds a name, the props, the step that causes the failure and the expected reason. The
// last row needs no step, since its HTML of 2,000,001 characters is refused by its size.
test.each<[string, Partial<SandboxFrameProps>, () => void, string]>([
  ['the app does not start in time', {}, () => vi.advanceTimersByTime(1500), 'timeout'],
  ['the browser goes offline', {}, () => window.dispatchEvent(new Event('offline')), 'offline'],
  ['the app is too large', { html: 'x'.repeat(2_000_001) }, () => {}, 'too-large'],
])('shows the safe copy if %s', (_, props, causeFailure, reason) => {
  show(props);
  act(causeFailure);
  expect(block().dataset.sandboxReasonSeq74).toBe(reason);
  expect(screen.getByText('Safe copy')).toBeTruthy();
  // The iframe must be gone, not just hidden, so that the failed app cannot go on running behind
  // the copy.
  expect(document.querySelector('iframe')).toBeNull();

  // A retry can succeed after a timeout or without a network, but not if the app is too large.
  const retry = screen.queryByRole('button', { name: 'Retry' });
  expect(retry === null).toBe(reason === 'too-large');
  if (!retry) return;
  fireEvent.click(retry);
  // The retry has mounted a new iframe, and the helper looks it up again by title, so this message
  // comes from the new window.
  postFromFrame('ready');
  expect(block().dataset.sandboxSeq74).toBe('live');
});

test('stays live when the network is lost after the start', () => {
  startApp();
  act(() => {
    // Passes the 1500 ms after which an app that has not started falls back, so this also shows
    // that the start limit ends once the app is live.
    vi.advanceTimersByTime(2000);
    window.dispatchEvent(new Event('offline'));
  });
  expect(block().dataset.sandboxSeq74).toBe('live');
});

test('sends an action to the chat only after a recent user interaction with the app', () => {
  startApp({ version: 2 });
  postFromFrame('action', { label: 'Alone' });
  expect(chat).toEqual([]);
  // The refused action is counted, and the count is readable on the container.
  expect(block().dataset.canvasBlockedSeq77).toBe('1');

  fireEvent.pointerDown(frame());
  // The press on the frame is recent, but the page itself reports values of 9000, and the action
  // is refused. So a press seen from outside does not outweigh what the page reports.
  postFromFrame('action', { label: 'Forged', touch: { sincePress: 9000, sinceKey: 9000 } });
  expect(chat).toEqual([]);
  postFromFrame('action', { label: 'Hotel', value: { a: 1 } });
  // Sent at the same moment of the fake clock as "Hotel", so it is dropped although the press is
  // still recent. One press does not let a page send a series of actions.
  postFromFrame('action', { label: 'Too soon' });
  // The object given as value arrives as JSON text, and the title and version come from the props,
  // not from the page.
  expect(chat).toEqual([
    {
      name: 'action-seq77',
      detail: { label: 'Hotel', value: '{"a":1}', artifactTitle: 'Trip', version: 2 },
    },
  ]);
  expect(screen.getByText('Sent from Canvas: Hotel')).toBeTruthy();
  act(() => vi.advanceTimersByTime(4000));
  expect(screen.queryByText('Sent from Canvas: Hotel')).toBeNull();
});

test('accepts the user activation of the window only while the frame has the focus', () => {
  // Spreading `navigator` copies own properties only, not the getters of its prototype, so
  // `onLine` has to be given explicitly.
  vi.stubGlobal('navigator', { ...navigator, onLine: true, userActivation: { isActive: true } });
  startApp();
  postFromFrame('action', { label: 'While typing' });
  expect(chat).toEqual([]);
  // No press on the frame occurs in this test. The activation is the same for both actions, so the
  // focus is what makes the second one acceptable.
  frame().focus();
  vi.advanceTimersByTime(3000);
  postFromFrame('action', { label: 'Click' });
  expect(chat).toHaveLength(1);
});

test('shows no success notice when the chat rejects an action or a repair request', () => {
  startApp();
  // Plays the chat, which answers each request by its kind. The success notice of an action shows
  // without an answer in another test, so it is `ok: false` that takes it away.
  const answer = (kind: string, ok: boolean) =>
    act(() => {
      window.dispatchEvent(new CustomEvent('tolva:canvas-sent-seq77', { detail: { kind, ok } }));
    });
  fireEvent.pointerDown(frame());
  postFromFrame('action', { label: 'Hotel' });
  answer('action', false);
  expect(screen.queryByText('Sent from Canvas: Hotel')).toBeNull();

  postFromFrame('error', { message: 'x is not defined', line: 12 });
  expect(screen.getByRole('alert').textContent).toContain('x is not defined · line 12');
  fireEvent.click(screen.getByText('Fix in 1 click'));
  // After a refusal the button must come back, or the next line would find nothing to click. Both
  // clicks reach the chat, hence the two events at the end.
  answer('heal', false);
  fireEvent.click(screen.getByText('Fix in 1 click'));
  answer('heal', true);
  expect(screen.getByText('Fix request sent')).toBeTruthy();
  expect(chat.filter(({ name }) => name === 'heal-seq77')).toHaveLength(2);
});

test('sends one repair request per artifact in a tab, across both frame components', () => {
  const first = startApp({ html: 'again' });
  // An error without a message gets a default text, so the alert is not empty.
  postFromFrame('error', {});
  expect(screen.getByRole('alert').textContent).toContain("The app's script failed");
  fireEvent.click(screen.getByText('Fix in 1 click'));
  first.unmount();
  // The helper uses the first nonce in the list. Without this line the second frame would be sent
  // the nonce of the first.
  posted = [];
  startApp({ html: 'again' }, LiveSandboxFrame);
  // The message differs from that of the first error while HTML and title are the same, so the
  // earlier request is recognized by the artifact and not by its error.
  postFromFrame('error', { message: 'again' });
  expect(screen.getByText('Fix request sent')).toBeTruthy();
  expect(chat).toHaveLength(1);
});

test('answers state requests only in the canvas, and limits their rate', () => {
  startApp({ stateKey: 'anon:t:test' });
  postFromFrame('state-req', { reqId: '1', op: 'set', key: 'a', value: [1] });
  postFromFrame('state-req', { reqId: '2', op: 'get', key: 'a' });
  postFromFrame('state-req', { reqId: '3', op: 'drop' });
  // With the three requests above this makes 52 on a stopped clock. The first ones are still
  // answered normally, and the last is refused with "rate".
  for (let count = 0; count < 49; count += 1)
    postFromFrame('state-req', { reqId: 'x', op: 'keys' });
  const answers = postedAs('state-res');
  expect(answers.slice(0, 3)).toMatchObject([
    { reqId: '1', ok: true, value: null },
    { reqId: '2', ok: true, value: [1] },
    { reqId: '3', ok: false, error: 'bad-op' },
  ]);
  expect(answers.at(-1)).toMatchObject({ ok: false, error: 'rate' });
  cleanup();
  posted = [];
  startApp({}, LiveSandboxFrame);
  postFromFrame('state-req', { reqId: '1', op: 'keys' });
  // The frame in the chat gives no answer at all, not even an error.
  expect(postedAs('state-res')).toEqual([]);
});

test('reports a picked element only in pick mode', () => {
  const onPicked = vi.fn();
  const { change } = startApp({ onPicked });
  const pick = () =>
    postFromFrame('picked', { tag: 'B', selector: '#a', text: 'Pay', outerHtml: '<b>' });
  fireEvent.pointerDown(frame());
  // Ignored although the frame was just pressed, because pick mode is off. The next pick, after
  // the change, is the one that counts.
  pick();
  change({ pickActive: true });
  pick();
  expect(onPicked).toHaveBeenCalledTimes(1);
  expect(chat).toMatchObject([{ name: 'picked-seq78', detail: { picked: { tag: 'b' } } }]);
  // False when the app goes live, true after the change of the prop, and false again once an
  // element has been reported. The tag "B" is passed on in lower case.
  expect(postedAs('pick-mode').map(({ active }) => active)).toEqual([false, true, false]);
});

test('offers PNG and snapshot exports until the frame is removed', async () => {
  const onApi78 = vi.fn<(api: CanvasExports | null) => void>();
  const { unmount } = startApp({ onApi78 });
  const api = onApi78.mock.lastCall?.[0] as CanvasExports;
  // Three requests are open at once. Each answer names the `reqId` it belongs to, so the picture
  // and the snapshot are settled independently and `late` stays open.
  const picture = api.exportPng();
  const copy = api.snapshot();
  const late = api.exportPng();
  const [first, second] = postedAs('export-png');
  postFromFrame('png', { reqId: first?.reqId, dataUrl: 'data:image/png;base64,AA' });
  postFromFrame('export-error', { reqId: postedAs('export-snapshot')[0]?.reqId, error: 'tainted' });
  await expect(picture).resolves.toBe('data:image/png;base64,AA');
  await expect(copy).rejects.toMatchObject({ name: 'ExportErrorSeq77', message: 'tainted' });
  expect(second?.nonce).toBe(first?.nonce);
  unmount();
  expect(onApi78).toHaveBeenLastCalledWith(null);
  vi.advanceTimersByTime(10_000);
  // The page never answered this request, and its frame is gone. The promise must still settle, or
  // a caller would wait forever.
  await expect(late).rejects.toThrow('timeout');
});

test('rejects pick mode, hydration and snapshots that the page does not support', async () => {
  const onApi78 = vi.fn<(api: CanvasExports | null) => void>();
  show({ onApi78 });
  // This `ready` lists no abilities, so the host has to refuse what depends on them.
  postFromFrame('ready');
  const api = onApi78.mock.lastCall?.[0];
  expect([api?.setPickMode(true), api?.hydrate({})]).toEqual([false, false]);
  await expect(api?.snapshot()).rejects.toThrow('snapshot-unsupported');
  // Nothing but the app itself was posted: the calls are refused in the host, and the pick mode
  // that is normally sent at the start is left out too.
  expect(posted.map(({ type }) => type)).toEqual(['tolva-canvas:render']);
});

test('sends the new theme to the app when the theme of the client changes', async () => {
  vi.useRealTimers();
  // Set before the start, so that the app begins with a known theme and the first change is
  // measured against it.
  document.documentElement.dataset.theme = 'dark';
  startApp();
  for (const theme of ['other', 'light', 'dark']) {
    document.documentElement.dataset.theme = theme;
    // Lets callbacks queued as microtasks run before the next change, so that the changes are not
    // seen as one. The value "other" leads to no message.
    await Promise.resolve();
  }
  expect(postedAs('theme').map(({ theme }) => theme)).toEqual(['light', 'dark']);
});
