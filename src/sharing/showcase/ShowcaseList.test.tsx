/*
 * Renders the showcase components against a stubbed fetch and checks both what the user sees and
 * which requests go out. Before each test the storages, the request log and the default answers
 * are reset; a test then pushes further answers, which win over earlier ones because the stub
 * searches from the end. Clicks go through press, which waits for pending responses, while search
 * returns without waiting so that two requests can overlap. Tests that render with I18nProvider
 * alone see what a visitor without a workspace sees.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { onPageEvent } from '../../engine/pageEvents';
import { normalizeListing } from '../../engine/records/listing';
import { I18nProvider } from '../../i18n/I18nProvider';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { ListingCard } from './ListingCard';
import { PublicShowcasePage } from './PublicShowcasePage';
import { ShowcaseList } from './ShowcaseList';

/**
 * An object body is sent as JSON. A string goes out unchanged, which the event streams of the demo
 * answers need.
 */
type Answer = [status: number, body: object | string];

/**
 * The script URL in external_url is deliberate: the demo test expects that the card renders no
 * link for it.
 */
const scout = {
  listing_id: 'l-scout',
  slug: 'scout',
  title: 'Scout',
  creator_display_name: 'Anna',
  use_cases: ['Compare three suppliers'],
  demo_enabled: true,
  price_display_text: '$19',
  external_url: 'javascript:alert(1)',
};
const concierge = { listing_id: 'c', slug: 'tolvaagent', title: 'Concierge' };

/** The simulated responses of the engine, by path. Later entries take precedence. */
let answers: [path: RegExp, answer: (path: string) => Answer | Promise<Answer>][];
/**
 * Filled before the answer is looked up, so failed and unanswered requests are recorded too.
 */
let sent: { path: string; body: Record<string, unknown> }[];
const goTo = vi.fn();

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  sent = [];
  answers = [
    [/listings\?/, () => [200, { items: [scout, concierge], total: 2 }]],
    [/listings\/scout\?/, () => [200, { listing: scout }]],
  ];
  // jsdom has no ResizeObserver, so a component that creates one would throw without this stub.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  // Reads answers at the time of each request, so a test can change the engine's behaviour between
  // two clicks.
  vi.stubGlobal('fetch', async (path: string, init: RequestInit = {}) => {
    sent.push({ path, body: typeof init.body === 'string' ? JSON.parse(init.body) : {} });
    // findLast gives the newest matching entry. A path that matches nothing gets a 404 with an
    // empty object.
    const [, answer] = answers.findLast(([known]) => known.test(path)) ?? [];
    const [status, body] = answer ? await answer(path) : [404, {}];
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });
  });
});

afterEach(cleanup);

/**
 * Waits for one timer turn inside act. Promise chains that are already resolvable, such as a
 * stubbed fetch and its JSON parsing, finish first, and React applies their state updates before
 * the next assertion.
 */
const settle = () => act(() => new Promise((resolve) => setTimeout(resolve)));

/**
 * getByRole throws if no button or more than one matches the name, so each press also asserts that
 * exactly one such button exists.
 */
async function press(name: string | RegExp): Promise<void> {
  fireEvent.click(screen.getByRole('button', { name }));
  await settle();
}

/**
 * Does not settle: the request is still pending on return, and the caller decides when to let it
 * finish.
 */
async function search(task: string): Promise<void> {
  fireEvent.change(screen.getByLabelText('Search by task'), { target: { value: task } });
  fireEvent.submit(screen.getByLabelText('Search by task'));
}

/**
 * The slugs of the cards in document order, so comparisons with this list also check the ranking.
 */
const titles = () => screen.queryAllByRole('article').map((card) => card.dataset.r19Listing);
const nothing = () => {};
const list = <ShowcaseList onOpenListing={nothing} onCreateBot={goTo} />;

it('ignores the late results of an earlier search', async () => {
  render(inWorkspace(list));
  await settle();
  expect(titles()).toEqual(['tolvaagent', 'scout']);
  let answerLate: (answer: Answer) => void = nothing;
  // The promise stays open until the test calls answerLate. The variable gets its resolver when
  // the request for "scout" is made, so it must not be called before that search.
  answers.push([/q=scout/, () => new Promise((resolve) => (answerLate = resolve))]);
  await search('scout');
  // Starts while the first search is still open. It gets the default answer, in which neither bot
  // matches "juggling", so the empty state appears although both cards stay listed as other bots.
  await search('juggling');
  await settle();
  expect(screen.getByText('No ready bots for “juggling” yet')).toBeTruthy();
  answerLate([200, { items: [{ slug: 'late', title: 'scout' }], total: 1 }]);
  await settle();
  // The late answer contains the slug "late". Its absence here shows that the result of the
  // superseded search was dropped.
  expect(titles()).toEqual(['scout', 'tolvaagent']);
  await press('Create your own bot for this task');
  expect(goTo).toHaveBeenCalledWith('juggling');
  // An example chip searches for its own label. The concierge bot matches this one and moves ahead
  // of scout.
  await press('Find a hotel and flight');
  expect(screen.getByText('Best matches for your task')).toBeTruthy();
  expect(titles()).toEqual(['tolvaagent', 'scout']);
  // Clearing the field ends the search.
  fireEvent.change(screen.getByLabelText('Search by task'), { target: { value: '' } });
  await settle();
  expect(screen.queryByText('Best matches for your task')).toBeNull();
});

it('lets the owner remove a bot from Explore', async () => {
  answers.push([/listings\?/, () => [200, { items: [{ ...scout, is_mine: true }], total: 1 }]]);
  render(inWorkspace(list));
  await settle();
  expect(screen.queryByRole('button', { name: 'Request access' })).toBeNull();
  // The pattern ends right after the slug, so it answers the removal request and not the detail
  // request, which has a query string.
  answers.push([/listings\/scout$/, () => [200, {}]]);
  // Must be in place before the click, because the list reloads after the removal and has to find
  // the bot gone.
  answers.push([/listings\?/, () => [200, { items: [concierge], total: 1 }]]);
  await press('More');
  fireEvent.click(screen.getByRole('menuitem', { name: 'Remove from Explore' }));
  await settle();
  expect(titles()).toEqual(['tolvaagent']);
});

it('loads all matches of a search with "Show more"', async () => {
  // Builds consecutive slugs: page(50, 10) gives scout-50 to scout-59.
  const page = (from: number, count: number) =>
    Array.from({ length: count }, (_, index) => ({ slug: `scout-${from + index}` }));
  // The total of 60 exceeds the 50 items of the first page, which is what makes "Show more"
  // appear.
  answers.push([/q=scout&offset=0/, () => [200, { items: page(0, 50), total: 60 }]]);
  answers.push([/q=scout&offset=50/, () => [200, { items: page(50, 10), total: 60 }]]);
  render(inWorkspace(list));
  await settle();
  await search('scout');
  await settle();
  await press('Show more');
  // 50 + 10 matches, plus the two bots from the first load, which stay in the list during a
  // search.
  expect(titles()).toHaveLength(62);
  expect(screen.queryByRole('button', { name: 'Show more' })).toBeNull();
});

it('shows the Tolva bot while the catalogue is down, and "Share bot" when it is empty', async () => {
  answers.push([/listings\?/, () => [503, {}]]);
  const { unmount } = render(inWorkspace(list));
  await settle();
  expect(titles()).toEqual(['tolvaagent']);
  expect(screen.getByText(/The catalog is updating/)).toBeTruthy();
  // Without this the first list would stay in the document next to the second one, and its card
  // and notice would mix with the new results.
  unmount();
  answers.push([/listings\?/, () => [200, { items: [], total: 0 }]]);
  const listener = vi.fn();
  const stop = onPageEvent('tolva:r19', listener);
  render(inWorkspace(list));
  await settle();
  await press('Share bot');
  expect(listener.mock.calls[0]?.[0]).toEqual({ view: 'share' });
  stop();
});

it('keeps a failed demo question for a retry, and ends the demo after the last message', async () => {
  // The answer below reads this variable on each request, so assigning to it turns the failure
  // into a success for the retry.
  let turn: Answer = [502, {}];
  // Two of three turns are used, so the counter starts at 3 - 2 = 1 free message.
  answers.push([
    /demo\/sessions/,
    () => [200, { demo_session_id: 'd', claim_token: 't', max_turns: 3, turns_used: 2 }],
  ]);
  answers.push([/demo\/turn/, () => turn]);
  render(
    <I18nProvider>
      <ListingCard listing={normalizeListing(scout)} />
    </I18nProvider>,
  );
  expect(screen.queryByRole('link')).toBeNull();
  await press(/^Try it free/);
  expect(screen.getByText('1 of 3 free messages')).toBeTruthy();
  // Pressing the example sends it at once. After the 502 the text returns to the message field,
  // ready to be sent again.
  await press('Compare three suppliers');
  expect(screen.getByRole('alert').textContent).toContain('busy');
  const field = screen.getByLabelText<HTMLInputElement>('Message to the bot');
  expect(field.value).toBe('Compare three suppliers');
  // turns_left 0 ends the demo: the field disappears and the sign-in button takes over.
  turn = [200, 'event: delta\ndata: {"text":"Beta"}\n\nevent: done\ndata: {"turns_left":0}\n\n'];
  await press('Send');
  // The retry must not add the question to the chat a second time.
  expect(screen.getAllByText('Compare three suppliers')).toHaveLength(1);
  // The answer exists twice in the document: once in the chat and once in the live region for
  // screen readers, checked next.
  expect(await screen.findAllByText('Beta')).toHaveLength(2);
  expect(document.querySelector('p[aria-live="polite"]')?.textContent).toBe('Beta');
  // The message may have arrived the first time, so the second request has the same id.
  const requests = sent.filter(({ path }) => /demo\/turn/.test(path));
  expect(new Set(requests.map(({ body }) => body.request_id)).size).toBe(1);
  expect(screen.queryByLabelText('Message to the bot')).toBeNull();
  expect(screen.getByRole('button', { name: 'Sign in with email and save the chat' })).toBeTruthy();
  // The claim is stored under the listing id, not the slug, and remains in the tab until the user
  // signs in.
  expect(Object.keys(sessionStorage)).toEqual(['tolva_demo_claim_l-scout']);
});

it('after a reload, waits for the answer that the bot is still writing', async () => {
  const messages = [{ role: 'user', text: 'Compare' }];
  // The stored messages end with a question that has no answer yet, and running_request_id in the
  // response below says that its turn is still in progress.
  const demo = { demo_session_id: 'd', claim_token: 't', max_turns: 3, turns_used: 1, messages };
  answers.push([/demo\/sessions/, () => [200, { ...demo, running_request_id: 'dreq_1' }]]);
  const answer = 'event: delta\ndata: {"text":"Beta"}\n\nevent: done\ndata: {"turns_left":2}\n\n';
  answers.push([/demo\/turn/, () => [200, answer]]);
  render(
    <I18nProvider>
      <ListingCard listing={normalizeListing(scout)} />
    </I18nProvider>,
  );
  await press(/^Try it free/);
  expect((await screen.findAllByText('Beta')).length).toBeGreaterThan(0);
  expect(screen.getAllByText('Compare')).toHaveLength(1);
  // The component asks for the turn again with the id of the running request and the stored
  // question, instead of starting a new turn under a new id.
  expect(sent.at(-1)?.body).toMatchObject({ request_id: 'dreq_1', message: 'Compare' });
});

it('keeps an access request after a failure, and sends it on the next try', async () => {
  render(inWorkspace(<ListingCard listing={normalizeListing(scout)} />));
  await press('Request access');
  const field = screen.getByLabelText('What do you need the bot for?');
  // The spaces around the text are there to check trimming: the request must contain "Offers".
  fireEvent.change(field, { target: { value: ' Offers ' } });
  answers.push([/access-requests/, () => [503, {}]]);
  await press('Send request');
  expect(screen.getByRole('alert')).toBeTruthy();
  // Overrides the 503 for the second press. The field is not filled again in between, so the final
  // check on the message proves that the text survived the failure.
  answers.push([/access-requests/, () => [201, {}]]);
  await press('Send request');
  expect(screen.getByText('Request sent')).toBeTruthy();
  expect(sent.at(-1)?.body).toMatchObject({ listing_id: 'l-scout', message: 'Offers' });
});

it('adds a ready-made bot without a request to an author', async () => {
  // This badge changes the access form: there is no message to write and no mention of the
  // account's e-mail address, just a button that adds the bot.
  const listing = normalizeListing({ ...scout, trust_badge: 'tolva_pick' });
  answers.push([/access-requests/, () => [201, { bot_id: 'b' }]]);
  render(inWorkspace(<ListingCard listing={listing} />));
  await press('Request access');
  expect(screen.queryByRole('textbox')).toBeNull();
  expect(screen.queryByText(/email from your account/)).toBeNull();
  await press('Add bot');
  expect(sent.at(-1)?.body).toMatchObject({ listing_id: 'l-scout' });
});

it.each([
  ['bea@example.org', true],
  ['Tolva', false],
])(
  'mentions the e-mail address of the account "%s" only if it has one',
  async (label, hasEmail) => {
    // The session has no separate e-mail field. The label is the one value that differs between
    // the two cases, so the hint must depend on it.
    const { state } = fakeEngine({
      session: { kind: 'session', id: 's', label, expiresAt: 0, scopes: [] },
    });
    render(inWorkspace(<ListingCard listing={normalizeListing(scout)} />, { engine: state }));
    await press('Request access');
    expect(screen.queryByText("We'll use the email from your account.") !== null).toBe(hasEmail);
  },
);

it('navigates between the public pages without reloading', async () => {
  answers.push([/listings\/nobody\?/, () => [404, { code: 'listing_not_found' }]]);
  // Sets the address before rendering, so that the page and the URL agree from the start.
  window.history.replaceState(null, '', '/bots/nobody');
  render(
    <I18nProvider>
      <PublicShowcasePage slug="nobody" />
    </I18nProvider>,
  );
  await settle();
  expect(screen.getByText(/This bot isn't in Explore/)).toBeTruthy();
  await press('Explore bots');
  expect([window.location.pathname, document.title]).toEqual(['/bots', 'Explore bots · Tolva']);
  await press('Scout');
  expect([window.location.pathname, document.title]).toEqual(['/bots/scout', 'Scout · Tolva']);
  // history.back() returns before the navigation happens, so the test waits for popstate.
  // Registering the listener afterwards is early enough because the event comes in a later task.
  // act covers the updates that the event causes.
  await act(async () => {
    window.history.back();
    await new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }));
  });
  expect(document.title).toBe('Explore bots · Tolva');
  // The tests of this file share one window, so the address is put back for whatever runs next.
  window.history.replaceState(null, '', '/');
});
