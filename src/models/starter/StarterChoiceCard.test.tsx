/*
 * Renders the starter card, tip, pill and model chooser inside a test workspace and checks the
 * texts, attributes and requests that a given quota leads to. Each test gets a stubbed `fetch`
 * that records the path and parsed body in `sent` and replies with whatever `answer` currently
 * returns. A test therefore plays the server by assigning `answer` before the press that sends the
 * request. Most quotas pass through `parseStarterStatus` first, so the expected texts also depend
 * on the values it fills in. The components are written with Russian keys, while the assertions
 * match their English translations.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import * as addresses from '../../engine/client/addresses';
import { onPageEvent } from '../../engine/pageEvents';
import { lazyFunctions } from '../../shell/screens/lazyFunctions';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { makeInstance } from '../testing/makeInstance';
import { loadStarterCatalog } from './catalog';
import { STARTER_LIMITS, setStarterLimits } from './limits';
import { StarterChoiceCard } from './StarterChoiceCard';
import { StarterOperatorPanel } from './StarterOperatorPanel';
import { StarterPill } from './StarterPill';
import { StarterTipCard } from './StarterTipCard';
import { parseStarterStatus } from './status';
import { useStarterAccess } from './useStarterAccess';

/**
 * Saved when the module loads, because the Telegram test replaces this property on the shared
 * object and `afterEach` has to put the original back.
 */
const { telegramBridge } = lazyFunctions;
const sent = vi.fn();
/**
 * The stub reads this variable on each request, so a new function takes effect even for a
 * component that is already on the page.
 */
let answer: (path: string) => Response;

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  // The limits are kept outside the components, so values set during one test would otherwise
  // carry over to the next.
  setStarterLimits(STARTER_LIMITS);
  answer = () => Response.json({}, { status: 404 });
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    // The body is parsed so that tests can compare objects instead of JSON strings. A request
    // without a body is recorded with `undefined`.
    sent(path, init.body && JSON.parse(String(init.body)));
    return answer(path);
  });
});
afterEach(() => {
  cleanup();
  // One mock serves the whole module. Without the reset, `not.toHaveBeenCalled` would also see the
  // requests of earlier tests.
  sent.mockReset();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  lazyFunctions.telegramBridge = telegramBridge;
});

/**
 * The empty async `act` lets effects and already resolved promises finish, so that assertions do
 * not run against a half-loaded view.
 */
const show = async (element: ReactElement) => {
  const view = render(inWorkspace(element));
  await act(async () => {});
  return view;
};
const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

/**
 * Leaves out `used` on purpose in some cases: the pill then reads 100/100 left, so a missing count
 * is treated as zero.
 */
const account = { tier: 'free_account', limit: 100 };

// In the first row 20 - 18 = 2 messages remain, which is just low enough for the highlight. In the
// third row 40 messages remain, but the cost of $0.50 has reached the cap, and the cost text wins.
// In the last row 20 - 3 = 17 remain today.
it.each([
  [{ tier: 'anon', limit: 20, used: 18 }, 'Starter: 2/20 left', 'is-low'],
  [{ tier: 'anon', limit: 20, used: 20 }, 'Starter: 0/20 left', 'is-exhausted'],
  [{ ...account, used: 60, costUsedUsd: 0.5 }, 'Starter: $0.50 cap reached', 'is-exhausted'],
  [{ ...account, used: 100 }, 'Starter complete · 100/100', 'is-exhausted'],
  [{ ...account, dailyUsed: 3 }, 'Starter: 100/100 left · 17/20 today', ''],
])('shows the quota %j in the pill', async (quota, text, tone) => {
  await show(<StarterPill status={parseStarterStatus(quota)} />);
  const pill = screen.getByRole('status', { name: text });
  expect(pill.className).toBe(`starter-pill83 ${tone}`.trim());
});

// The first two rows share a title and differ in the cap: the first stops at 60 messages because
// of the cost, the second at 100 messages. The third takes the time in its text, 07:30, from
// `dailyResetAtUtc`.
it.each([
  [{ ...account, used: 60, costUsedUsd: 0.5 }, 'Starter complete', 'cost', /The free \$0\.50 cap/],
  [{ ...account, used: 100 }, 'Starter complete', 'messages', /All 100 free messages/],
  [
    { ...account, dailyUsed: 20, dailyResetAtUtc: '2026-12-31T07:30:00Z' },
    'Your Starter daily limit is used up',
    'messages',
    /20 new messages come after 07:30 UTC/,
  ],
])('explains why the free messages are used up: %j', async (quota, name, cap, text) => {
  await show(<StarterChoiceCard status={parseStarterStatus(quota)} onSignedIn={vi.fn()} />);
  const card = screen.getByRole('region', { name });
  expect(card.dataset.starterCap).toBe(cap);
  expect(card.textContent).toMatch(text);
});

const usedUp = parseStarterStatus({ tier: 'anon', limit: 20, used: 20 });

it('signs in with an email code, and keeps a wrong code in the field', async () => {
  const onSignedIn = vi.fn();
  await show(<StarterChoiceCard status={usedUp} onSignedIn={onSignedIn} />);
  await press('Sign in free (+80 messages)');
  // This address must be rejected before anything is sent, which is why `sent` has to be untouched
  // below.
  type('Email', 'ada@example');
  await press('Get code');
  expect(screen.getByRole('alert').textContent).toBe('Check the email address.');
  expect(sent).not.toHaveBeenCalled();

  answer = () => Response.json({ flowId: 'flow' });
  // The capital letter checks that the message shows the normalized address and not the typed one.
  type('Email', 'ada@Example.com');
  await press('Get code');
  expect(screen.getByRole('status').textContent).toMatch(/^We sent a code to ada@example\.com/);
  answer = () => Response.json({ code: 'email_code_wrong' }, { status: 401 });
  // Nine digits with separators. The field drops the space, the hyphen and the other non-digits,
  // giving 123456789, and then keeps the first eight: 12345678.
  type('Code from email', '12 34-56 789');
  await press('Sign in');
  expect(screen.getByRole('alert').textContent).toMatch(/^That code didn't match/);
  expect(screen.getByLabelText<HTMLInputElement>('Code from email').value).toBe('12345678');
  answer = () => Response.json({ status: account });
  // Pressed again without typing, so it only succeeds if the rejected code and the flow id were
  // both kept.
  await press('Sign in');
  expect(sent).toHaveBeenLastCalledWith('/api/tolva-starter/auth/complete', {
    flowId: 'flow',
    code: '12345678',
  });
  expect(onSignedIn).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(account));
});

it('refreshes the allowance after a sign-in on the cloud host', async () => {
  // Set before the first render, because the form reads the host while rendering to choose between
  // the two sign-in routes.
  vi.spyOn(addresses, 'onCloudHost').mockReturnValue(true);
  const refresh = vi.fn();
  const stop = onPageEvent('tolva:starter-refresh', refresh);
  await show(<StarterChoiceCard status={usedUp} onSignedIn={vi.fn()} />);
  await press('Sign in free (+80 messages)');
  answer = () => Response.json({ ok: true });
  type('Email', 'ada@example.com');
  await press('Continue with email');
  type('Code from email', '123456');
  expect(refresh).not.toHaveBeenCalled();
  await press('Sign in');
  // The full list of paths shows that the cloud route sends no request to the starter's own
  // sign-in endpoints.
  expect(sent.mock.calls.map(([path]) => path)).toEqual([
    '/api/auth/email/start',
    '/api/auth/email/verify',
  ]);
  expect(refresh).toHaveBeenCalledOnce();
  // Nothing in `afterEach` removes this listener.
  stop();
});

const place = { answersInThread: 1, busy: false, lastIsAnswer: true, onStarterModel: true };

it('does not show the daily warning again after it was hidden', async () => {
  const status = parseStarterStatus({ ...account, dailyUsed: 18 });
  const card = <StarterTipCard status={status} choiceCardVisible={false} {...place} />;
  const { unmount } = await show(card);
  expect(screen.getByRole('status').textContent).toContain('Left today: 2 of 20.');
  await press('Hide');
  expect(screen.queryByRole('status')).toBeNull();
  unmount();
  // A new mount starts with fresh component state, so the warning stays hidden only if the choice
  // is remembered outside the component.
  await show(card);
  expect(screen.queryByRole('status')).toBeNull();
});

it('offers to link Telegram only until it is linked', async () => {
  const status = parseStarterStatus({ tier: 'anon', limit: 20 });
  const card = <StarterTipCard status={status} choiceCardVisible={false} {...place} />;
  const bridge = { available: true, status: 'disconnected', devices: [] as unknown[] };
  const openTelegramBridgeSettings = vi.fn();
  lazyFunctions.telegramBridge = {
    loadTelegramBridgeStatus: async () => bridge,
    openTelegramBridgeSettings,
  };
  await show(card);
  await press('Link Telegram');
  expect(openTelegramBridgeSettings).toHaveBeenCalledOnce();
  cleanup();
  // The loader returns this same object again, so the second mount sees one device. The status
  // stays `disconnected`, which leaves the device list as the only difference between the two
  // renders.
  bridge.devices.push({});
  await show(card);
  expect(screen.queryByRole('note')).toBeNull();
});

/**
 * The panel takes its access as a prop, so this wrapper calls the hook the way a real parent
 * would.
 */
function Panel({ onChoose }: { onChoose: () => void }) {
  const access = useStarterAccess();
  const props = { access, current: undefined, busy: null, onChoose };
  return <StarterOperatorPanel {...props} labelledBy="step" />;
}

/**
 * The option list is empty, yet the test expects `free` to be selectable, so the default model
 * alone has to be enough.
 */
const starterInstance = makeInstance('tolva-starter', 'Tolva Starter', {
  models: { default: 'free', options: [] },
});

// The first row must not promise new messages after midnight, because a quota without an account
// does not renew daily. `/xx/` matches nothing and fills the column where no text has to be ruled
// out.
it.each([
  [
    { tier: 'anon', limit: 20, used: 20 },
    [starterInstance],
    /0 of 20 left without a key · sign in with email for up to 100/,
    /after 00:00 UTC/,
  ],
  [{ ...account, dailyUsed: 20 }, [starterInstance], /Starter limit reached — new messages/, /xx/],
  [account, [], /Starter turns on after you sign in to Tolva/, /limit reached/],
])('explains the quota %j in the model chooser', async (quota, instances, text, omittedText) => {
  answer = (path) => (path.endsWith('/status') ? Response.json(quota) : Response.json({}));
  await loadStarterCatalog({ fresh: true });
  const onChoose = vi.fn();
  const { container } = render(
    inWorkspace(<Panel onChoose={onChoose} />, { engine: fakeEngine({ instances }).state }),
  );
  await vi.waitFor(() => expect(container.textContent).toMatch(text));
  expect(container.textContent).not.toMatch(omittedText);
  // Without an instance the button is disabled and the click has no effect. With one, the model
  // can be selected even though the quota is used up.
  fireEvent.click(screen.getByRole('radio'));
  const free = { instanceId: 'tolva-starter', model: 'free' };
  expect(onChoose.mock.calls).toEqual(instances.length > 0 ? [[free, 'model:free']] : []);
});
