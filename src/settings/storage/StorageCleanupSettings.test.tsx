/*
 * Tests the storage settings as a user sees them, with the real components and hooks and a
 * replaced `fetch`. Each request is recorded in `sent` and answered from `answers`, which a test
 * can change between two steps to play a different server. `open` renders the page and waits for
 * the first loads, `press` clicks a button and waits for what follows.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { makeBot } from '../../shell/engineState/testEngine';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { StorageCleanupSettings } from './StorageCleanupSettings';

/**
 * One recorded request. `path` lacks the common prefix, and `key` is the idempotency header, or
 * null if none was sent.
 */
interface Call {
  path: string;
  body: Record<string, unknown>;
  key: string | null;
}

const categories = [{ kind: 'conversations', bytes: 1024 }];
const item = { id: 'a', label: 'film.mp4', bytes: 2048 };
const preview = { previewId: 'p1', count: 1, bytes: 2048, largest: [item] };
/**
 * Bot 'two' has no figures, and `open` does not put it into the engine state either.
 */
const bots = [{ id: 'one', tokens: 1200 }, { id: 'two' }];

/**
 * Keyed by the path without its prefix. An `Error` as the value stands for a refusal by the
 * server.
 */
let answers: Record<string, unknown>;
let sent: Call[];
// Built anew for each test, so changed answers and recorded calls do not leak into the next one.
beforeEach(() => {
  sent = [];
  answers = {
    usage: { categories },
    bots: { bots },
    compact: { jobId: 'j', state: 'running' },
    'jobs/j': { jobId: 'j', state: 'running', progress: 0.5 },
    'cleanup/preview': preview,
    'cleanup/commit': { jobId: 'p1', state: 'completed', progress: 1 },
  };
  // An `Error` becomes status 409 with its message as the `code`, and other answers are sent as
  // JSON with status 200.
  vi.stubGlobal('fetch', async (path: string, init: RequestInit = {}) => {
    const name = path.replace('/api/tolva-storage/', '');
    const body = JSON.parse(String(init.body ?? '{}'));
    sent.push({ path: name, body, key: new Headers(init.headers).get('idempotency-key') });
    // Looked up at the time of the call, so a changed answer applies from the next request on.
    const answer = answers[name];
    const status = answer instanceof Error ? 409 : 200;
    const content = answer instanceof Error ? { code: answer.message } : answer;
    return new Response(JSON.stringify(content), { status });
  });
});
afterEach(() => {
  cleanup();
  // Some tests switch to fake timers, which would otherwise stay on for the tests after them.
  vi.useRealTimers();
});

/**
 * The engine knows bot 'one' as "Mira", which is why rows and errors can show that name. The async
 * `act` lets the first requests finish before the test goes on.
 */
async function open() {
  const own = { ...makeBot('one'), name: 'Mira' };
  const engine = fakeEngine({ bots: [own] }).state as unknown as EngineState;
  await act(async () => render(inWorkspace(<StorageCleanupSettings />, { engine })));
}
/**
 * `getByRole` throws unless exactly one button matches, so each press also checks that the button
 * is there.
 */
const press = (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));
const callsTo = (path: string) => sent.filter((call) => call.path === path);

it('shows missing figures as "No data", and an error only in the section that failed', async () => {
  // A category without `bytes` makes the usage response unusable, while the bots are loaded by a
  // separate request.
  answers.usage = { categories: [{ kind: 'logs' }] };
  await open();
  expect(screen.getByText(/The server returned an unsupported response/)).toBeTruthy();
  const row = within(screen.getByRole('row', { name: /^Mira/ }));
  expect(row.getByText('1.2K')).toBeTruthy();
  // Of the five figures in the row just the tokens are known, as 1200 shown in the form 1.2K, so
  // four marks remain.
  expect(row.getAllByText('No data')).toHaveLength(4);
  answers.usage = { categories: [{ kind: 'logs', bytes: 0 }] };
  await press('Retry');
  // With 0 bytes in total the share must still read 0% and not the result of dividing by zero.
  expect(screen.getByText('0% of total usage')).toBeTruthy();
});

it('starts compaction once on a double click, and follows the job until it ends', async () => {
  // Set before the page opens, so that the waits between job requests use the fake clock.
  vi.useFakeTimers();
  await open();
  const all = screen.getByRole('button', { name: 'Compact all' });
  // Both clicks happen in one `act` with nothing awaited between them, so the test does not rely
  // on a render that disables the button after the first click.
  await act(async () => {
    fireEvent.click(all);
    fireEvent.click(all);
  });
  expect(callsTo('compact').map(({ body }) => body)).toEqual([{ botIds: ['one', 'two'] }]);
  expect(screen.getByText(/this is not confirmation of completion/)).toBeTruthy();
  // The server sends 0.5 as a fraction, and the page works with 50 percent.
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('50');
  // One job covers both bots, so the text appears in two rows.
  expect(screen.getAllByText('Compaction is running')).toHaveLength(2);
  const errors = [{ code: 'model_failed', id: 'one' }];
  answers['jobs/j'] = { jobId: 'j', state: 'partial', errors };
  // Long enough for the next request about the job, which now reports a final state.
  await act(() => vi.advanceTimersByTimeAsync(2500));
  expect(screen.getByText('model_failed · Mira')).toBeTruthy();
  expect((all as HTMLButtonElement).disabled).toBe(false);
  const requestCount = sent.length;
  // Ten more seconds without a new request show that the job is no longer followed.
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(sent).toHaveLength(requestCount);
});

it('cleans up the previewed selection, with the same idempotency key on a retry', async () => {
  await open();
  await press('Quarantine');
  await press('Pin film.mp4');
  // Opening the dialog sends the first preview and the pin sends the second. They differ in
  // `pinnedIds` alone.
  expect(callsTo('cleanup/preview').map(({ body }) => body.selection)).toEqual([
    { scope: 'bots', minBytesExclusive: 102_400, pinnedIds: [] },
    { scope: 'bots', minBytesExclusive: 102_400, pinnedIds: ['a'] },
  ]);
  await press('Unpin film.mp4');
  // The first commit is refused, which must leave the dialog open for another try.
  answers['cleanup/commit'] = new Error('busy');
  await press('Confirm quarantine');
  expect(screen.getByRole('alert').textContent).toBe('State changed. Request a new preview.');
  answers['cleanup/commit'] = { jobId: 'p1', state: 'completed', progress: 1 };
  await press('Confirm quarantine');
  const [first, second] = callsTo('cleanup/commit');
  expect(first?.key).toBeTruthy();
  // Compares path, body and key together. The same key lets the server recognise the retry as the
  // same cleanup.
  expect(second).toEqual(first);
  expect(screen.queryByRole('dialog')).toBeNull();
  // One load on opening and one after the successful commit.
  expect(callsTo('usage')).toHaveLength(2);
});

it('hides the old preview while a new one loads, and returns the focus to the same item', async () => {
  await open();
  await press('Quarantine');
  let respond = (_response: Response) => {};
  // The answer stays open until the test calls `respond`, which keeps the loading state in place
  // for the checks.
  vi.stubGlobal('fetch', () => new Promise<Response>((resolve) => (respond = resolve)));
  const pin = screen.getByRole('button', { name: 'Pin film.mp4' });
  // `fireEvent.click` does not move the focus as a real click can, so it is set by hand.
  pin.focus();
  await press('Pin film.mp4');
  expect(screen.getByRole('status', { name: 'Getting a server dry-run' })).toBeTruthy();
  expect(screen.queryByRole('button', { name: 'Unpin film.mp4' })).toBeNull();
  // A browser takes the focus from a hidden element.
  pin.blur();
  await act(async () => respond(Response.json(preview)));
  // The label has changed from "Pin" to "Unpin" because the item is now in the user's pins,
  // although the preview is the same as before.
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Unpin film.mp4' }));
});

it('loads a new preview instead of committing an outdated one', async () => {
  const stale = /A fresh dry-run was loaded; commit was not performed/;
  await open();
  // Just `Date` is replaced. Real timers keep running, so the waits in the page are not held up.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-04T10:00:00Z') });
  answers['cleanup/preview'] = { ...preview, expiresAt: '2026-03-04T10:10:00Z' };
  await press('Clean logs & cache');
  // Exactly the time of expiry, so the test also fixes that a preview is outdated at that moment
  // and not just after it.
  vi.setSystemTime(new Date('2026-03-04T10:10:00Z'));
  // The new preview has no expiry, so the next confirmation is not stopped by the clock and
  // reaches the server.
  answers['cleanup/preview'] = preview;
  await press('Confirm logs & cache cleanup');
  expect(screen.getByText(stale)).toBeTruthy();
  expect(callsTo('cleanup/commit')).toHaveLength(0);
  // Now the server finds the preview outdated. The page must react in the same way as to its own
  // check.
  answers['cleanup/commit'] = new Error('PREVIEW_STALE');
  await press('Confirm logs & cache cleanup');
  expect(screen.getByText(stale)).toBeTruthy();
  // The first confirmation sent no commit and the second sent one, which was refused.
  expect(callsTo('cleanup/commit')).toHaveLength(1);
  // One preview on opening, one after the local check and one after the refusal.
  expect(callsTo('cleanup/preview')).toHaveLength(3);
});

it('previews a permanent deletion, but keeps the confirm button disabled', async () => {
  await open();
  await press('Purge archive & trash permanently');
  const confirm = screen.getByRole('button', { name: /^Blocked until Passkey/ });
  expect((confirm as HTMLButtonElement).disabled).toBe(true);
  // The items are listed although the deletion cannot be confirmed.
  expect(screen.getByText('film.mp4')).toBeTruthy();
});
