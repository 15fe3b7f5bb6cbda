/*
 * Tests the confirmation dialog from the address or link that opens it to the final status of the
 * action. `mockFetch` replaces the network: it records each request in `sent` and answers from one
 * of two queues, one for decisions and one for loading the intent. Tests refill these queues
 * between steps, usually after `open`, which uses up the first load. Time is faked, so the
 * dialog's timers and pending answers move on only through `advanceTime`.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { emitPageEvent } from '../../engine/pageEvents';
import { I18nProvider } from '../../i18n/I18nProvider';
import { MutationConfirmHost } from './MutationConfirmHost';
import { intentId, makeIntentResponse } from './testing/makeIntentResponse';

type StubResponse = { status?: number; body: unknown };

/** The engine's next responses. The last one repeats. */
let intentResponses: StubResponse[];
/**
 * An entry may be a promise, so that a test can hold back an answer and release it later.
 */
let decisionResponses: (StubResponse | Promise<StubResponse>)[];
let sent: string[];

async function mockFetch(path: string, init?: RequestInit) {
  // Cuts the path up to and including the intent id, so an approval is recorded as "POST
  // /approve".
  sent.push(`${init?.method ?? 'GET'} ${path.replace(/.*cmi_\w+/, '')}`);
  const answers = init?.method === 'POST' ? decisionResponses : intentResponses;
  // Takes entries off the queue while more than one is left. With an empty queue, `next` is
  // undefined and the request fails as `fetch` does without a connection.
  const next = await (answers.length > 1 ? answers.shift() : answers[0]);
  if (!next) throw new TypeError('no connection');
  return Response.json(next.body, { status: next.status ?? 200 });
}

/**
 * The async variant also lets promises settle between timers. With 0 it just delivers the answers
 * that are ready.
 */
const advanceTime = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const card = () => document.querySelector('[data-c9-card]');
const status = () => card()?.getAttribute('data-c9-status');
const press = async (name: string) => {
  fireEvent.click(screen.getByRole('button', { name }));
  await advanceTime(0);
};

/**
 * The default address has another parameter and a hash, and the history state has an entry, so a
 * test can check that closing keeps them.
 */
async function open(address = `/?a=1&c9=${intentId}#part`) {
  window.history.replaceState({ kept: true }, '', address);
  render(<MutationConfirmHost enabled />, { wrapper: I18nProvider });
  await advanceTime(0);
}

// Loads the card's lazy module before the tests, which would otherwise wait for it.
beforeAll(async () => {
  vi.stubGlobal('fetch', mockFetch);
  [intentResponses, decisionResponses, sent] = [[{ body: makeIntentResponse() }], [], []];
  window.history.replaceState(null, '', `/?c9=${intentId}`);
  render(<MutationConfirmHost enabled />, { wrapper: I18nProvider });
  // Relies on real timers, because `findByRole` polls until the heading appears. That is why fake
  // timers start later, in `beforeEach`.
  await screen.findByRole('heading', { level: 3 });
  cleanup();
});
beforeEach(() => {
  // Set again for each test, because one test installs its own `fetch`.
  vi.stubGlobal('fetch', mockFetch);
  vi.useFakeTimers();
  [intentResponses, decisionResponses, sent] = [
    [{ body: makeIntentResponse() }],
    [{ body: {} }],
    [],
  ];
});
afterEach(() => {
  // Unmounts while the fake timers are still active, so the component clears its timers on the
  // same clock that created them.
  cleanup();
  vi.useRealTimers();
});

it('opens from the address, and removes only its own parameter when closed', async () => {
  await open();
  expect(screen.getByRole('heading', { level: 3 }).textContent).toBe('Todoist · Create task');
  await press('Close window');
  expect(card()).toBeNull();
  const { pathname, search, hash } = window.location;
  // From "/?a=1&c9=…#part" only the `c9` parameter is gone.
  expect(pathname + search + hash).toBe('/?a=1#part');
  expect(window.history.state).toMatchObject({ kept: true });
  cleanup();

  // The id may also stand in the hash. Closing then empties the hash.
  await open(`/#c9=${intentId}`);
  await press('Close window');
  expect(window.location.hash).toBe('');
});

it('opens on a plain click on an action link, and ignores all other clicks', async () => {
  await open('/');
  const click = (href: string, init: MouseEventInit = {}) => {
    const link = document.body.appendChild(document.createElement('a'));
    link.href = href;
    // Prevents the navigation after the click, because jsdom does not support it. Stores whether
    // the app would have left it to the browser.
    link.addEventListener('click', (event) => {
      // Must be read before the next line prevents the default itself. This listener is on the
      // link, so it sees the app's decision only if the app handles the click earlier, as in the
      // capture phase.
      link.dataset.left = String(!event.defaultPrevented);
      event.preventDefault();
    });
    fireEvent.click(link, init);
    return link.dataset.left;
  };
  // A click with Ctrl, a click with the middle button and a link to another origin are left to the
  // browser.
  expect(click(`/?c9=${intentId}`, { ctrlKey: true })).toBe('true');
  expect(click(`/?c9=${intentId}`, { button: 1 })).toBe('true');
  expect(click(`https://evil.example/?c9=${intentId}`)).toBe('true');
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(click(`/?c9=${intentId}`)).toBe('false');
  expect(screen.getByRole('dialog')).toBeTruthy();
});

it('sends one approval for two presses, and checks the action until it is done', async () => {
  await open();
  const button = screen.getByRole('button', { name: 'Confirm action' });
  // Replaced after the first load, so these two answers go to the status checks that follow the
  // approval.
  intentResponses = [
    { body: makeIntentResponse({ status: 'in_flight' }) },
    { body: makeIntentResponse({ status: 'succeeded' }) },
  ];
  // Both clicks happen before the answer to the first has been delivered.
  fireEvent.click(button);
  fireEvent.click(button);
  await advanceTime(0);
  expect(sent.filter((call) => call === 'POST /approve')).toHaveLength(1);
  // This status follows from the decision's answer. The next two come from checks 2.5 seconds
  // apart.
  expect(status()).toBe('approved');
  await advanceTime(2500);
  expect(status()).toBe('in_flight');
  await advanceTime(2500);
  expect(status()).toBe('succeeded');
  const calls = sent.length;
  // A final status ends the checks, so a further minute adds no request.
  await advanceTime(60_000);
  expect(sent).toHaveLength(calls);
});

it('stops checking the action after two minutes', async () => {
  intentResponses = [{ body: makeIntentResponse({ status: 'in_flight' }) }];
  await open();
  await advanceTime(10 * 60_000);
  // One request loads the action and 48 check it: 48 × 2.5 seconds is 120 seconds, although ten
  // minutes have passed.
  expect(sent).toHaveLength(1 + 48);
  expect(screen.getByText('Confirmed — running…')).toBeTruthy();
});

it('allows no approval after the time limit', async () => {
  intentResponses = [{ body: makeIntentResponse({ remainingMs: 3000 }) }];
  await open();
  expect(screen.getByText(/You can confirm for 00:03 more/)).toBeTruthy();
  await advanceTime(3000);
  expect(status()).toBe('expired');
  // An expired action counts as final, and the final layout has no buttons.
  expect(document.querySelector('[data-c9-actions]')).toBeNull();
});

it('shows all that will be sent on request, with visible direction marks', async () => {
  // Gives the fields f0 to f60. Together with a text of over 2400 characters and seven nested
  // lists, this exceeds what the card shows at first.
  const many = Object.fromEntries(Array.from({ length: 61 }, (_, index) => [`f${index}`, index]));
  const previewParams = {
    text: `${'tea '.repeat(600)}\u202E0009 yaP`,
    ...many,
    deep: [[[[[[[7]]]]]]],
  };
  intentResponses = [{ body: makeIntentResponse({ previewParams }) }];
  await open();
  const params = () => document.querySelector('[data-c9-params]')?.textContent;
  expect(params()).not.toContain('yaP');
  await press('Show all');
  // U+202E reverses the direction of the text after it, so it has to appear as a readable code and
  // not take effect.
  expect(params()).toContain('[U+202E]0009 yaP');
  // "f6060deep" is the key f60, its value 60 and the next key, so the last field and the deepest
  // value are both there.
  expect(params()).toMatch(/f6060deep\[{7}7\]{7}$/);
});

it('shows the result of an action that was already decided elsewhere', async () => {
  await open();
  // After a 409 the action is loaded again. The card then shows the decision made elsewhere,
  // together with an explanation.
  decisionResponses = [{ status: 409, body: {} }];
  intentResponses = [{ body: makeIntentResponse({ status: 'denied' }) }];
  await press('Confirm action');
  expect(screen.getByRole('alert').textContent).toMatch(/already been handled/);
  expect(status()).toBe('denied');
});

it('shows an expired action without an error', async () => {
  await open();
  // The loaded intent still says that it is pending, so the status "expired" comes from the 410
  // alone.
  decisionResponses = [{ status: 410, body: {} }];
  await press('Confirm action');
  expect(status()).toBe('expired');
  expect(screen.queryByRole('alert')).toBeNull();
});

it('says that the bot waits for a message if it was not woken', async () => {
  await open();
  // The approval succeeded, but the answer says that the bot was not woken, which changes the text
  // of the status.
  decisionResponses = [{ body: { wokeBot: false } }];
  await press('Confirm action');
  expect(screen.getByText('Approved — waiting for chat continuation')).toBeTruthy();
});

it('allows a payment to be denied, but not confirmed', async () => {
  intentResponses = [{ body: makeIntentResponse({ riskTier: 'financial' }) }];
  await open();
  expect(screen.queryByRole('button', { name: 'Confirm action' })).toBeNull();
  await press('Deny');
  expect(status()).toBe('denied');
});

it('loads the action on "Retry" after the engine was unreachable', async () => {
  // An empty queue makes the first load fail like a lost connection.
  intentResponses = [];
  await open();
  intentResponses = [{ body: makeIntentResponse() }];
  await press('Retry');
  expect(card()).not.toBeNull();
});

it('ignores a late response for an action that is no longer open', async () => {
  await open();
  let answer: (value: StubResponse) => void = () => {};
  // The executor runs at once, so `answer` is the real resolver before the press below.
  decisionResponses = [new Promise((resolve) => (answer = resolve))];
  await press('Confirm action');
  const other = `cmi_${'f'.repeat(32)}`;
  intentResponses = [{ body: makeIntentResponse({ intentId: other }) }];
  // Opens another action while the approval of the first is still unanswered.
  act(() => void emitPageEvent('tolva:c9-approve', { intentId: other }));
  await advanceTime(0);
  answer({ body: {} });
  await advanceTime(0);
  expect(card()?.getAttribute('data-c9-intent')).toBe(other);
  // The late success belongs to the first action and must not mark the second one as approved.
  expect(status()).toBe('pending_approval');
});

it('asks once more if the same was sent since, and then confirms the new question', async () => {
  const next = intentId.replace('0', 'f');
  const note = 'This was already done on Monday. Once more?';
  const again = makeIntentResponse({ intentId: next, note });
  intentResponses = [{ body: makeIntentResponse() }, { body: again }];
  // The first answer names a different intent, which means that nothing is approved yet and the
  // new question has to be shown. The second answer names none and completes the approval.
  decisionResponses = [{ body: { ok: true, intentId: next } }, { body: { ok: true } }];
  const paths: string[] = [];
  // Records the full paths, because `mockFetch` removes the id that this test compares.
  vi.stubGlobal('fetch', (path: string, init?: RequestInit) => {
    if (init?.method === 'POST') paths.push(path);
    return mockFetch(path, init);
  });
  await open();
  await press('Confirm action');
  expect([status(), card()?.textContent?.includes(note)]).toEqual(['pending_approval', true]);
  // A second click that was meant for the text before does not reach the button.
  const actions = () => document.querySelector<HTMLElement>('[data-c9-actions]');
  expect(actions()?.dataset.new).toBe('true');
  await press('Confirm action');
  // Each confirmation goes to the intent that was on screen when it was pressed.
  expect(paths.map((path) => /cmi_\w+/.exec(path)?.[0])).toEqual([intentId, next]);
  expect(status()).toBe('approved');
});
