/*
 * Runs the browser driver against a simulated engine with fake timers. Events pushed into the
 * current stream go in on one side; published states and recorded requests are checked on the
 * other. `open` connects, `control` grants or removes control, and `steer` does both and forgets
 * the requests made so far. After an event or a call, `settle` has to run before its effects can
 * be checked.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createBrowserDriver } from './browserDriver';
import type { BrowserState } from './browserState';
import { mouseInput } from './pageInput';
import { simulateBrowser } from './testing/simulatedBrowser';

let engine: ReturnType<typeof simulateBrowser>;
let driver: ReturnType<typeof createBrowserDriver>;
let states: BrowserState[];

/**
 * Even with 0 ms this lets pending promises continue, which stream reading and requests depend on.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const state = () => driver.state();
/**
 * Moves differ only in `x`, so the tests can tell which of them survived merging.
 */
const move = (x: number) => mouseInput('mouseMoved', { x, y: 0 }, 'none');
const press = mouseInput('mousePressed', { x: 1, y: 1 }, 'left', 1);
const release = mouseInput('mouseReleased', { x: 1, y: 1 }, 'left', 1);

/**
 * Creating the driver already starts the connection. The ids contain a slash and a space to show
 * that they are escaped in the address.
 */
async function open(): Promise<void> {
  driver = createBrowserDriver({
    ...{ botId: 'a/b', threadId: 't 1', size: { width: 400, height: 250 } },
    // Keeps the whole history, so tests can also check the states passed through on the way.
    onState: (next) => states.push(next),
    fetch: engine.fetch,
  });
  await settle();
}

async function control(controlling = true): Promise<void> {
  engine.line().sendEvent('control', { held: controlling, owned: controlling, controlling });
  await settle();
}

/**
 * Leaves a viewer in control with an empty request log, so that the resize sent on `ready` does
 * not disturb later counts.
 */
async function steer(): Promise<void> {
  await open();
  engine.line().sendEvent('ready', { viewerId: 'v1' });
  await control();
  engine.sent.length = 0;
}

// Fake timers come first, so that the timers of the engine and driver are fake too.
beforeEach(() => {
  vi.useFakeTimers();
  engine = simulateBrowser();
  states = [];
});
afterEach(() => {
  // Stops the driver while its timers are still the fake ones it was started with.
  driver.stop();
  vi.useRealTimers();
});

describe('the stream', () => {
  it('reads frames from a stream split at any byte, and acknowledges each frame', async () => {
    await open();
    const { pathname, searchParams } = engine.line().address;
    expect(pathname).toBe('/api/bots/a%2Fb/browser/live');
    // The exact match also shows that a first connection carries no `resume` parameter.
    expect(Object.fromEntries(searchParams)).toEqual({
      threadId: 't 1',
      width: '400',
      height: '250',
    });

    engine.line().sendEvent('ready', { viewerId: 'v1' });
    const picture = JSON.stringify({ seq: 7, data: 'AAAA', metadata: { deviceWidth: 400.4 } });
    // The title has letters of more than one byte, which break if the bytes are decoded piece by
    // piece without keeping the remainder.
    const tabs = JSON.stringify({ tabs: [{ tabId: 't1', title: 'Żółw', active: true }] });
    // Mixes what a stream may contain: a comment, CRLF and LF line ends, and fields with and
    // without a space after the colon.
    const bytes = new TextEncoder().encode(
      `: hello\r\n\r\nevent: frame\r\ndata: ${picture}\r\n\r\nevent:tabs\ndata:${tabs}\n\n`,
    );
    // Splits the stream at every byte, also within a character and between CR and LF.
    for (const byte of bytes) engine.line().send(Uint8Array.of(byte));
    await settle();

    expect(state()).toMatchObject({
      phase: 'live',
      frame: 'data:image/jpeg;base64,AAAA',
      frameSeq: 7,
    });
    expect(state().tabs).toMatchObject([{ title: 'Żółw' }]);
    expect(engine.sent).toContainEqual({ type: 'ack', seq: 7, viewerId: 'v1' });
    // `steps` leaves out the acknowledgement, which is in `sent` as checked above.
    expect(engine.steps()).toEqual(['resize']);
  });

  it('reconnects as the same viewer after a lost connection, and keeps the last frame', async () => {
    await steer();
    engine.line().sendEvent('frame', { data: 'AAAA' });
    await settle();
    engine.line().end();
    await settle();
    // The published viewer id is cleared at once, yet the driver remembers it and sends it as
    // `resume` below.
    expect(state()).toMatchObject({ phase: 'reconnecting', viewerId: null });
    expect(state().control.controlling).toBe(false);
    expect(state().frame).not.toBeNull();

    await settle(1000);
    expect(engine.lines).toHaveLength(2);
    expect(engine.line().address.searchParams.get('resume')).toBe('v1');
    engine.line().sendEvent('ready', { viewerId: 'v1' });
    await settle();
    expect(state()).toMatchObject({ phase: 'live', viewerId: 'v1' });
  });

  it('stops reconnecting after six failures in a row, until a manual retry', async () => {
    await open();
    engine.line().sendEvent('heartbeat');
    await settle();
    engine.refusals.push(
      ...Array.from({ length: 9 }, () => ({ status: 503, body: { error: 'x' } })),
    );
    engine.line().end();
    await settle(60_000);
    // Five of the nine refusals were used. Together with the lost stream that makes six failures,
    // after which the driver gives up.
    expect(engine.refusals).toHaveLength(4);
    expect(state()).toMatchObject({ phase: 'error', retryable: true });

    // Removes the leftover refusals, so that the manual retry gets through. Refused attempts do
    // not count in `lines`.
    engine.refusals.length = 0;
    driver.reconnect();
    await settle();
    expect(engine.lines).toHaveLength(2);
  });

  it('reconnects when no event has arrived for too long', async () => {
    await open();
    await settle(60_000);
    // The driver must not reconnect yet, because the browser may take a while to start after the
    // engine has accepted the connection.
    expect(engine.lines).toHaveLength(1);
    // From here silence is limited. The heartbeat after 20 seconds restarts the wait, so 40
    // seconds after `ready` there is still one stream; 32 seconds after the heartbeat there are
    // two.
    engine.line().sendEvent('ready', { viewerId: 'v1' });
    await settle(20_000);
    engine.line().sendEvent('heartbeat');
    await settle(20_000);
    expect(engine.lines).toHaveLength(1);
    await settle(12_000);
    expect(engine.lines).toHaveLength(2);
  });

  // A refusal of the very first request is final until someone retries. Even a 200 is an error
  // when it brings this JSON body instead of a stream.
  it.each([
    [404, { phase: 'none', notice: null, retryable: false }],
    [400, { phase: 'none', notice: null, retryable: false }],
    [429, { phase: 'busy', notice: 'Sorry', retryable: true }],
    [418, { phase: 'error', notice: 'Sorry', retryable: true }],
    [200, { phase: 'error', notice: 'Sorry', retryable: true }],
  ])('does not reconnect after a first response of %i', async (status, shown) => {
    engine.refusals.push({ status, body: { error: 'Sorry' } });
    await open();
    expect(state()).toMatchObject(shown);
    await settle(60_000);
    expect(engine.lines).toHaveLength(0);
  });

  it('explains that Chrome must be installed when the engine reports no browser', async () => {
    // The code makes the difference: a plain 404 gives the same phase without a notice.
    engine.refusals.push({ status: 404, body: { code: 'no_browser', error: 'x' } });
    await open();
    expect(state()).toMatchObject({
      phase: 'none',
      notice: expect.stringMatching(/Install Google Chrome/),
    });
  });

  it('checks for a missing browser in the background, one request at a time', async () => {
    // The first refusal is for `open`, the second for the first background check.
    engine.refusals.push({ status: 404 }, { status: 404 });
    await open();
    const before = states.length;
    driver.checkForBrowser();
    await settle();
    // The check stays invisible: no connecting phase is published in between.
    expect(states.slice(before).every(({ phase }) => phase === 'none')).toBe(true);
    // The second call comes while the first is still pending, and must not open another stream.
    driver.checkForBrowser();
    driver.checkForBrowser();
    await settle();
    expect(engine.lines).toHaveLength(1);
  });

  // The last column is the number of streams opened after 1.5 seconds; only the temporary error
  // leads to a second one.
  it.each([
    ['the browser is asleep', { asleep: true, message: 'x' }, { phase: 'asleep', notice: null }, 1],
    ['a permanent error', { message: 'Gone' }, { phase: 'error', notice: 'Gone' }, 1],
    ['a temporary error', { retryable: true, message: 'Soon' }, { phase: 'reconnecting' }, 2],
  ])('handles an error event of the engine: %s', async (_, data, shown, lines) => {
    await open();
    engine.line().sendEvent('ready', { viewerId: 'v1' });
    engine.line().sendEvent('error', data);
    await settle();
    expect(state()).toMatchObject({ ...shown, viewerId: null });
    await settle(1500);
    expect(engine.lines).toHaveLength(lines);
  });
});

describe('with an expired session', () => {
  it.each(['stream', 'action', 'upload'])(
    'stops all requests when the %s is refused',
    async (where) => {
      // Has to be queued before `open`, which makes the request it refuses.
      if (where === 'stream') engine.refusals.push({ status: 401 });
      await open();
      if (where !== 'stream') {
        engine.line().sendEvent('ready', { viewerId: 'v1' });
        // Without a file chooser, `upload` would return false without asking the engine, and the
        // test would prove nothing.
        engine.line().sendEvent('fileChooser', { id: 'c1' });
        await settle();
        // Set after settling, so that the refusal meets the tested call and not the resize sent on
        // `ready`.
        engine.respond = () => ({ status: 403 });
        engine.uploadStatus = 401;
        const file = new File([''], 'a.txt');
        expect(await (where === 'upload' ? driver.upload([file]) : driver.take())).toBe(false);
      }
      expect(states.at(-1)).toMatchObject({ phase: 'denied', frame: null, fileChooser: null });

      // From here on the request count must stay the same, whatever is called.
      const calls = engine.sent.length;
      driver.reconnect();
      expect(await driver.release()).toBe(false);
      expect(driver.downloadUrl('d1')).toBeNull();
      await settle(60_000);
      expect(engine.sent).toHaveLength(calls);
      expect(states.at(-1)?.phase).toBe('denied');
    },
  );
});

describe('controlling the browser', () => {
  it('accepts input only after the control event, not after the response to the request', async () => {
    await open();
    engine.line().sendEvent('ready', { viewerId: 'v1' });
    await settle();
    expect(await driver.take()).toBe(true);
    // Dropped, not queued: the press after the control event is the one that gets `requestId` 1.
    driver.input(press);
    expect(await driver.toolbar({ type: 'back' })).toBe(false);
    expect(engine.steps()).toEqual(['resize', 'take']);
    await control();
    driver.input(press);
    await settle();
    expect(engine.sent.at(-1)).toMatchObject({ ...press, requestId: 1 });
  });

  it('sends one request at a time, and merges consecutive mouse moves', async () => {
    await steer();
    // Holds the resolver of the pending request, so the test decides when the engine answers.
    let answer = (_: { status: number }) => {};
    engine.respond = () =>
      new Promise((resolve) => {
        answer = resolve;
      });
    for (const x of [1, 2]) driver.input(move(x));
    await settle();
    expect(engine.sent).toMatchObject([{ x: 2 }]);
    // These wait behind the open request. Moves merge only with their neighbours: 4 and 5 become
    // 5, but 3 stays, because the press between them must happen at the right place.
    driver.input(move(3));
    driver.input(press);
    for (const x of [4, 5]) driver.input(move(x));
    await settle();
    expect(engine.sent).toHaveLength(1);
    answer({ status: 200 });
    await settle();
    expect(engine.sent[1]).toMatchObject({
      type: 'input_batch',
      events: [{ x: 3 }, press, { x: 5 }],
      requestId: 2,
    });
  });

  it('halts input after a failed request, but still releases the pressed button', async () => {
    await steer();
    // The notice is not the raw error: the name at its start is replaced and the address is cut to
    // an ellipsis.
    engine.respond = () => ({ status: 500, body: { error: 'Kova Bot fell, see http://x/?key=1' } });
    driver.input(press);
    driver.input(move(2));
    driver.input(release);
    await settle();
    expect(state()).toMatchObject({ inputHalted: true, notice: 'Tolva fell, see …' });
    // Ignored while input is halted, so the count stays at one.
    driver.input(press);
    await settle();
    expect(engine.sent).toHaveLength(1);

    engine.respond = () => ({ status: 200 });
    await driver.release();
    // The mouse button goes up before control is given back; otherwise the page would be left with
    // it held down.
    expect(engine.sent.slice(1)).toMatchObject([release, { type: 'release' }]);
    // Losing control and gaining it again ends the halt.
    await control(false);
    await control();
    expect(state().inputHalted).toBe(false);
  });

  it('reports a timeout when the engine does not respond', async () => {
    await steer();
    engine.respond = () => new Promise(() => {});
    // Not awaited yet, because the promise settles only after the clock has been moved on.
    const taken = driver.take();
    await settle(15_000);
    expect(await taken).toBe(false);
    expect(state().notice).toBe('timeout');
    engine.respond = () => ({ status: 200 });
    // A later success clears the notice of the earlier failure.
    await driver.take();
    expect(state().notice).toBeNull();
  });

  it('reconnects as the same viewer when the engine responds with 404', async () => {
    await steer();
    engine.respond = () => ({ status: 404 });
    await driver.take();
    await settle(1000);
    expect(engine.line().address.searchParams.get('resume')).toBe('v1');
  });

  it('sends only the latest window size, and none while a fixed viewport is set', async () => {
    await steer();
    // One pixel more than the opening size in both directions, and not sent. Of the next three
    // sizes, 500 goes out at once, and 700 replaces 600 while that request is pending.
    driver.resize({ width: 401, height: 251 });
    for (const width of [500, 600, 700]) driver.resize({ width, height: 300 });
    await settle();
    expect(engine.sent.map(({ width }) => width)).toEqual([500, 700]);

    expect(await driver.setViewport('phone')).toBe(true);
    // Held back by the preset but remembered: returning to `fill` sends this width.
    driver.resize({ width: 800, height: 300 });
    await settle();
    expect(engine.sent.at(-1)).toMatchObject({ setting: { mode: 'preset', preset: 'phone' } });
    await driver.setViewport('fill');
    await settle();
    expect(engine.sent.at(-1)).toMatchObject({ type: 'resize', width: 800 });
  });

  it('keeps the next request of a page that arrives before the response to the last one', async () => {
    await steer();
    // Opens a dialog and a file chooser with the same name, so both kinds of request are tested
    // together.
    const ask = async (message: string) => {
      const dialog = { type: 'confirm', message };
      engine.line().sendEvent('control', { held: true, owned: true, controlling: true, dialog });
      engine.line().sendEvent('fileChooser', { id: message });
      await settle();
    };
    await ask('first');
    let succeed = () => {};
    // One promise holds back the answers to both the dialog and the upload.
    const success = new Promise<number>((resolve) => (succeed = () => resolve(200)));
    engine.respond = async () => ({ status: await success });
    engine.uploadStatus = success;
    const answers = [driver.dialog(true), driver.upload([new File([''], 'a.txt')])];
    // The second pair arrives while the first answers are in flight. Their success must clear only
    // the requests they belong to.
    await ask('second');
    succeed();
    await Promise.all(answers);
    expect(state().control.dialog?.message).toBe('second');
    expect(state().fileChooser?.id).toBe('second');

    engine.respond = () => ({ status: 200 });
    await driver.dialog(true);
    expect(state().control.dialog).toBeNull();
  });

  it('uploads as many files as the page accepts, and reports how many were left out', async () => {
    await steer();
    const files = Array.from({ length: 23 }, (_, index) => new File([''], `${index}.txt`));
    // No chooser is open yet, so there is nothing to upload to.
    expect(await driver.upload(files)).toBe(false);

    // Without `multiple`, just the first of the two files is sent.
    engine.line().sendEvent('fileChooser', { id: 'one' });
    await settle();
    await driver.upload(files.slice(0, 2));
    expect(engine.uploads[0]?.names).toEqual(['0.txt']);
    expect(state().fileChooser).toBeNull();

    engine.line().sendEvent('fileChooser', { id: 'many', multiple: true });
    await settle();
    await driver.upload(files);
    expect(engine.uploads[1]?.address).toMatch(/\/upload\?chooser=many&threadId=t%201$/);
    // At most 20 files go into one upload, so three of the 23 are left out and the notice says so.
    expect(engine.uploads[1]?.names).toHaveLength(20);
    expect(state().notice).toMatch(/20 of 23/);
  });
});

it('changes no state and opens no connection after it was stopped', async () => {
  await steer();
  // Leaves work pending, which `stop` has to cancel.
  driver.resize({ width: 900, height: 500 });
  driver.stop();
  // Counted after `stop`, so the test covers what happens from then on. `afterEach` stops the
  // driver once more, so a second call must do no harm.
  const stateCount = states.length;
  await settle(60_000);
  expect(states).toHaveLength(stateCount);
  expect(engine.lines).toHaveLength(1);
  expect(engine.line().isOpen).toBe(false);
});
