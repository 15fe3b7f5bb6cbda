/*
 * Tests the whole redeem dialog, from the code field to the connected card, against a stubbed
 * fetch. A test puts responses into answers, drives the dialog with open, openInvitation and
 * press, and then checks the screen, the recorded requests or the callbacks. The timers are fake,
 * so polling and waiting periods pass only when advanceTime runs.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import { setSurfaceOverride } from '../../shell/device/currentDevice';
import { makeBot } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { RedeemCodeSheet } from './RedeemCodeSheet';

type Answer = [status: number, body: object];
interface Sent {
  path: string;
  body: Record<string, unknown> | null;
}

/**
 * The requests made through the stub from beforeEach, oldest first.
 */
let sent: Sent[];
/**
 * Maps the last segment of a request path to its response. It is read at each request, so a test
 * can change an answer between two steps.
 */
let answers: Record<string, Answer>;
let engine: ReturnType<typeof fakeEngine>;
/**
 * Created once for the whole file, which is why beforeEach has to reset its calls.
 */
const onRedeemed = vi.fn();

const invitation = { bot_name: 'Scout', invited_by: 'Anna', cta_label: 'Add bot' };

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  onRedeemed.mockReset();
  sent = [];
  engine = fakeEngine({ allBots: [], inboxChanges: 0 });
  // There is no answer for redeem here. A test that claims a bot must set one, or the claim gets a
  // 404.
  answers = { preview: [200, { preview: invitation }], leases: [200, { items: [] }] };
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    sent.push({ path, body: typeof init.body === 'string' ? JSON.parse(init.body) : null });
    // Takes the last path segment without the query: "/x/leases?a=1" gives "leases". A path that
    // does not match gives an empty name and therefore a 404.
    const [, name = ''] = /\/(\w+)(?:\?.*)?$/.exec(path) ?? [];
    const [status, body] = answers[name] ?? [404, {}];
    return new Response(JSON.stringify(body), { status });
  });
});

afterEach(() => {
  // Unmounts while the fake timers are still installed, so that components clear the timers they
  // started.
  cleanup();
  vi.useRealTimers();
});

/**
 * Even 0 ms lets pending promises and due timers run, and act applies the resulting React updates
 * before the next check.
 */
const advanceTime = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));

/**
 * Throws if no button or more than one has this name, so it also checks that the button exists.
 */
async function press(name: string) {
  fireEvent.click(screen.getByRole('button', { name }));
  await advanceTime();
}

/**
 * With a code the sheet loads the invitation at once; without one it starts at the code field.
 * Returns the onClose mock for the checks.
 */
async function open(code = '', onOpenBot = async () => {}) {
  const onClose = vi.fn();
  render(
    inWorkspace(
      <RedeemCodeSheet
        initialCode={code}
        onClose={onClose}
        onOpenBot={onOpenBot}
        onRedeemed={onRedeemed}
      />,
      { engine: engine.state },
    ),
  );
  await advanceTime();
  return onClose;
}

/**
 * Needs the code field on the screen, so the sheet must be open without a code or have gone back.
 */
async function openInvitation(code: string) {
  fireEvent.change(screen.getByLabelText('Code or link'), { target: { value: code } });
  await press('Continue');
}

const claims = () => sent.filter(({ path }) => path.endsWith('/redeem')).map(({ body }) => body);

it('ignores clicks briefly after an invite has opened automatically', async () => {
  const isNew = () => document.querySelector('[data-r18-layer]')?.getAttribute('data-new');
  await open('TLV-AB12-CD');
  expect([screen.getByText('Scout').tagName, isNew()]).toEqual(['H2', 'true']);
  await advanceTime(1000);
  expect(isNew()).toBe('false');
  cleanup();
  // Without an initial code the first step counts as already seen, so clicks work from the start.
  await open();
  expect(isNew()).toBe('false');
});

it('retries a code with the same claim id, and uses a new id for another code', async () => {
  await open();
  await openInvitation(' tlv-ab12-cd ');
  // A 502 leaves open whether the claim took effect, so the retry has to repeat it under the same
  // id.
  answers.redeem = [502, {}];
  await press('Add bot');
  await press('Retry');
  await press('Back');
  await openInvitation('https://tolva.example/i/token-of-a-link');
  answers.redeem = [200, { status: 'active', redeemer_bot_id: 'b', grant_id: 'g' }];
  await press('Add bot');
  const [first, again, other] = claims();
  // The typed code is trimmed and put in upper case. A link is sent as a token instead, taken from
  // its last segment.
  expect(first).toEqual({ code: 'TLV-AB12-CD', claim_id: expect.stringMatching(/^clm_/) });
  expect(again).toEqual(first);
  expect(other).toMatchObject({ token: 'token-of-a-link' });
  expect(other?.claim_id).not.toBe(first?.claim_id);
  expect(screen.getByText('Bot connected')).toBeTruthy();
  // The failed attempts must not report a bot.
  expect(onRedeemed.mock.calls).toEqual([['b']]);
});

it('keeps the dialog open until the chat of the new bot is shown', async () => {
  answers.redeem = [200, { status: 'active', redeemer_bot_id: 'b', grant_id: 'g' }];
  // The promise below runs its callback at once, so show already resolves it by the time the test
  // calls it.
  let show = () => {};
  const opened = new Promise<void>((resolve) => {
    show = resolve;
  });
  const onClose = await open('token', () => opened);
  await press('Add bot');
  await press('Open bot');
  // The promise of onOpenBot is still pending here, and closing now would reveal the previous
  // chat.
  expect(onClose).not.toHaveBeenCalled();
  show();
  await advanceTime();
  expect(onClose).toHaveBeenCalledOnce();
});

it('opens the bot immediately while a pause request is still pending', async () => {
  answers.redeem = [200, { status: 'active', redeemer_bot_id: 'b', grant_id: 'g' }];
  const onClose = await open('token');
  await press('Add bot');
  // Replaced only after the claim, which needs a real answer. From here on no request settles, so
  // the pause stays pending.
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  await press('Pause');
  await press('Open bot');
  expect(onClose).toHaveBeenCalledOnce();
});

it('continues automatically when the owner resumes a paused invite', async () => {
  answers.preview = [409, { code: 'ERR_INVITE_PAUSED' }];
  await open('token');
  await advanceTime(5000);
  expect(screen.getByRole('alert').textContent).toContain('paused by the owner');
  answers.preview = [200, { preview: invitation }];
  // Nothing is pressed here: the sheet has to repeat the check by itself within these 5 seconds.
  await advanceTime(5000);
  expect(screen.queryByRole('alert')).toBeNull();
  expect(screen.getByText('Scout')).toBeTruthy();
});

it('shows the current state of a bot that was just added', async () => {
  // Puts a lease on bot "b", the id that the claim returns, and lets the mounted sheet render the
  // change.
  const setLease = (shared: object) =>
    act(() => {
      const bot = { ...makeBot('b'), shared: normalizeLease(shared) };
      engine.set({ allBots: [bot] });
    });
  const getStatusText = () => screen.getByRole('status').textContent;
  // The access had ended before, and was granted again.
  setLease({ status: 'expired_readonly' });
  answers.redeem = [200, { status: 'active', redeemer_bot_id: 'b', grant_id: 'g' }];
  await open('token');
  await press('Add bot');
  // The old expired lease is still in the engine, but the fresh claim must win over it.
  expect(getStatusText()).toBe('Bot connected');
  setLease({ status: 'active' });
  expect(getStatusText()).toBe('Bot connected');
  setLease({ status: 'paused', paused_by: 'owner' });
  expect(getStatusText()).toContain('paused by the owner');
  // The guest cannot lift a pause set by the owner. After their own pause, the button offers to
  // continue.
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Pause' }).disabled).toBe(true);
  setLease({ status: 'paused', paused_by: 'guest' });
  expect(screen.getByRole('button', { name: 'Continue' })).toBeTruthy();
  // The same status that was ignored at first now counts, because the new access has been seen as
  // active in between.
  setLease({ status: 'expired_readonly' });
  expect(getStatusText()).toContain('Disconnected');
  setLease({ status: 'active' });
  expect(getStatusText()).toBe('Bot connected');
  expect(screen.getByRole('button', { name: 'Open bot' })).toBeTruthy();
});

it('when rate limited, allows a retry after a wait, and then another code', async () => {
  answers.preview = [429, { code: 'ERR_RATE_LIMITED' }];
  await open('token');
  const retry = screen.getByRole<HTMLButtonElement>('button', { name: 'Retry' });
  // Retry is blocked while the rate limit cools down, and here it is available again after 5
  // seconds.
  expect(retry.disabled).toBe(true);
  await advanceTime(5000);
  expect(retry.disabled).toBe(false);
  answers.preview = [404, { code: 'ERR_INVITE_NOT_FOUND' }];
  await press('Retry');
  await press('Try another code');
  // Although the sheet was opened with a token, it now shows the code field, without the rejected
  // token in it.
  expect(screen.getByLabelText<HTMLInputElement>('Code or link').value).toBe('');
});

it('sends the history choice of the guest, and continues after the Telegram confirmation', async () => {
  const telegram = { requires_telegram_confirm: true, history_scope: 'recent_50' };
  answers.preview = [200, { preview: { ...invitation, ...telegram, include_action_logs: true } }];
  answers.redeem = [200, { status: 'pending_confirm', grant_id: 'g' }];
  await open('token');
  const scopes = screen.getAllByRole<HTMLInputElement>('radio');
  // A history_scope of recent_50 offers four choices, with the first one selected.
  expect(scopes.map(({ checked }) => checked)).toEqual([true, false, false, false]);
  fireEvent.click(screen.getByLabelText('Clean start'));
  // Picking a narrower scope must not shorten the list, or the guest could not change back.
  expect(screen.getAllByRole('radio')).toHaveLength(4);
  await press('Continue on the web');
  expect(claims()).toMatchObject([{ history_scope: 'fresh_only' }]);

  await advanceTime(3000);
  expect(screen.getByRole('status').textContent).toContain('Checking every 3 seconds');
  answers.leases = [200, { items: [{ grant_id: 'g', status: 'active', bot_id: 'b' }] }];
  // The lease has the grant id of the claim and is active, so the next check ends the waiting.
  await advanceTime(3000);
  expect(screen.getByText('Bot connected')).toBeTruthy();
  expect(screen.getByText('History: clean chat')).toBeTruthy();
  // The invitation includes action logs, but the clean start chosen by the guest leaves them out.
  expect(screen.getByText('Action logs: not included')).toBeTruthy();
  // The pending claim reports null because no bot exists for it yet; the confirmation then reports
  // its id.
  expect(onRedeemed.mock.calls).toEqual([[null], ['b']]);
});

it('says nothing about the guest’s computer when the owner lends theirs', async () => {
  const computer_scopes = { browser: { enabled: true } };
  const lent = { ...invitation, allow_owner_bridge: true, computer_scopes };
  answers.preview = [200, { preview: { ...lent, summary_lines: ['With the bot · Chat'] } }];
  answers.redeem = [200, { status: 'active', redeemer_bot_id: 'b', local_bridge_allowed: true }];
  await open('token');
  await press('Add bot');
  expect(screen.getByText('Bot connected')).toBeTruthy();
  expect(screen.getByText("On the author's computer")).toBeTruthy();
  expect(screen.queryByText(/your computer ·/i)).toBeNull();
});

it('offers to connect a computer on a desktop, but not on a phone', async () => {
  answers.redeem = [200, { status: 'active', redeemer_bot_id: 'b', grant_id: 'g' }];
  // Runs the whole flow and unmounts it, so that the second call does not find buttons of the
  // first.
  const isOffered = async () => {
    await open('token');
    await press('Add bot');
    const found = screen.queryByRole('button', { name: 'Connect your computer' }) !== null;
    cleanup();
    return found;
  };
  expect(await isOffered()).toBe(true);
  act(() => setSurfaceOverride('mobile'));
  expect(await isOffered()).toBe(false);
  // The override outlives the sheet, so it is put back for later tests.
  act(() => setSurfaceOverride('auto'));
});
