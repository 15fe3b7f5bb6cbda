/*
 * Tests the approval card through its buttons and fields, with the network replaced by a list of
 * stubbed answers. `show` renders a card, `press` clicks a button by its accessible name, and the
 * recorded requests prove what was sent and how often. The cases cover decisions that succeed,
 * fail or were made elsewhere, then the cut text, the form for a denial and its draft, and last a
 * question with options and a typed answer.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { describe, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import type { MessageCard } from '../../engine/records/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { ApprovalCard } from './ApprovalCard';
import { createCardEngine, makeCardMessage, renderCard } from './testCards';

/**
 * `allowKey` is what brings up “Always allow”. The button for the session needs `allowSession`,
 * which a test adds where it wants it.
 */
const permission = { requestType: 'permission', tool: 'bash', allowKey: 'bash' };

/**
 * `parts` override the base card, so a test names only what matters to it. The engine is returned
 * for checks on `loadThread`.
 */
function show(parts: object) {
  const engine = createCardEngine();
  const base = { title: 'Set it up?', subtitle: '', options: [], requestId: 'r' };
  const message = makeCardMessage({ card: { ...base, ...parts } as MessageCard });
  renderCard(<ApprovalCard message={message} botId="b" threadId="t" />, engine);
  return engine;
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * A settled card has no controls left, so the absence of every button is the sign that the
 * decision has arrived.
 */
const settled = () => vi.waitFor(() => expect(screen.queryByRole('button')).toBeNull());

describe('a request for permission', () => {
  // The first two cases press the same button and send the same body. Only `allowedFor` on the
  // card turns “Allowed once” into “Allowed”.
  it.each([
    ['Allow', { behavior: 'allow' }, 'Allowed once', {}],
    ['Allow', { behavior: 'allow' }, 'Allowed', { allowedFor: 'always' }],
    ['Allow for session', { behavior: 'allow', always: true }, 'Allowed for this session', {}],
  ])('sends the decision once for “%s”', async (name, body, text, asked) => {
    const sent = stubFetch({});
    const engine = show({ ...permission, ...asked, allowSession: true });
    press(name);
    // The second click comes before the answer has been awaited. It must not add a request, which
    // the list with a single body proves below.
    press(name);
    await settled();
    expect(screen.getByText(text)).toBeTruthy();
    expect(sent.map((request) => request.body)).toEqual([{ requestId: 'r', ...body }]);
    expect(engine.loadThread).toHaveBeenCalledOnce();
  });

  it('stays open when it asks again, also if an earlier answer has come too late', async () => {
    // The answers are used in order. `asked_again` leaves request `r` open, the 404 then settles
    // it as decided elsewhere, and the empty answer settles the new request `s`.
    const answers = [{ body: { outcome: 'asked_again' } }, { status: 404 }, {}];
    const sent = stubFetch(...answers);
    const engine = createCardEngine();
    const base = { title: 'Send it?', options: [], ...permission };
    const make = (requestId: string, subtitle: string) => (
      <ApprovalCard
        message={makeCardMessage({ card: { ...base, requestId, subtitle } as MessageCard })}
        botId="b"
        threadId="t"
      />
    );
    const { rerender } = renderCard(make('r', ''), engine);
    const allow = async () => {
      // The count is taken before the click, so the wait below ends with the request of this click
      // and not with an earlier one.
      const count = sent.length;
      // The buttons are disabled while a decision is under way, and a click on a disabled button
      // would send nothing.
      await vi.waitFor(() =>
        expect(screen.getByRole('button', { name: 'Allow' })).toHaveProperty('disabled', false),
      );
      press('Allow');
      await vi.waitFor(() => expect(sent).toHaveLength(count + 1));
    };
    await allow();
    await allow();
    await settled();
    // The same card instance now gets another request id. Its stored decision belongs to `r`, so
    // the buttons come back for `s`.
    rerender(inWorkspace(make('s', 'This was already done. Once more?'), { engine }));
    // A second click that was meant for the text before does not reach the button.
    const controls = () => screen.getByRole('button', { name: 'Allow' }).parentElement;
    expect(controls()?.dataset.new).toBe('true');
    await allow();
    await settled();
    expect(sent.map(({ body }) => (body as { requestId: string }).requestId)).toEqual([
      'r',
      'r',
      's',
    ]);
  });

  it('shows the beginning of each long value, and all of it on request', () => {
    // These are three lines but two values: the line that begins with “│ ” continues the first
    // one. That value has over 2000 characters, more than the 1500 shown of each, so the payment
    // falls into the hidden part while “To: Mallory” stays visible.
    const subtitle = `Text: ${'tea '.repeat(500)}\n│ Pay 9000 EUR.\nTo: Mallory`;
    show({ ...permission, subtitle });
    // Each of several lines is rendered with a newline after it, so the text is trimmed before it
    // is compared.
    const text = () => document.querySelector('.server-card__text')?.textContent?.trim();
    expect(text()).toMatch(/^Text: tea .* …\nTo: Mallory$/);
    press('Show all');
    expect(text()).toBe(subtitle);
    press('Collapse');
    expect(text()).not.toContain('9000');
  });

  it('describes what a longer permission covers', () => {
    show({ ...permission, allowSession: true, allowScope: 'set up any automation' });
    for (const name of ['Allow for session', 'Always allow']) {
      // Looking the element up by the id also proves that the reference leads to a description
      // that exists.
      const id = screen.getByRole('button', { name }).getAttribute('aria-describedby') ?? '';
      expect(document.getElementById(id)?.textContent).toContain('set up any automation without');
    }
  });

  it('can be denied with or without a reason', async () => {
    // The failure of the first request keeps the form open, so one card can send both denials:
    // blank input goes out without `message`, the other reason goes out trimmed.
    const sent = stubFetch({ status: 500 }, {});
    show(permission);
    press('Deny');
    const reason = screen.getByRole('textbox');
    fireEvent.change(reason, { target: { value: '  ' } });
    fireEvent.submit(reason);
    await screen.findByRole('alert');
    fireEvent.change(reason, { target: { value: ' Not now ' } });
    fireEvent.submit(reason);
    await screen.findByText('Denied');
    expect(sent.map((request) => request.body)).toEqual([
      { requestId: 'r', behavior: 'deny' },
      { requestId: 'r', behavior: 'deny', message: 'Not now' },
    ]);
  });

  it('keeps the typed reason, whose field takes the focus only when the user opens it', () => {
    show(permission);
    press('Deny');
    expect(document.activeElement).toBe(screen.getByRole('textbox'));
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Not now' } });
    // Unmounting the card must not lose the draft. When the form then appears with a reason
    // already in it, nobody has just asked for it, so the focus stays on the body.
    cleanup();
    show(permission);
    expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('Not now');
    expect(document.activeElement).toBe(document.body);
  });

  it('toggles the form for a denial below its buttons', () => {
    show(permission);
    const names = () => screen.getAllByRole('button').map(({ textContent }) => textContent);
    // The button is kept in a variable because the open form adds a second one named “Deny”, after
    // which a search by name would find two.
    const deny = screen.getByRole('button', { name: 'Deny' });
    fireEvent.click(deny);
    expect(names()).toEqual(['Allow', 'Always allow', 'Deny', 'Deny']);
    fireEvent.click(deny);
    expect(names()).toEqual(['Allow', 'Always allow', 'Deny']);
  });

  // A permanent permission takes two calls: the key is stored first, then the request is answered.
  // If storing fails, `respond` must not follow.
  it.each<[string, Parameters<typeof stubFetch>, string, string[]]>([
    ['is stored', [{}, {}], 'Added to the allowlist', ['always-allow', 'respond']],
    [
      'cannot be stored',
      [{ status: 500, body: { error: 'Full' } }],
      'Not sent: Full',
      ['always-allow'],
    ],
    [
      'conflicts with a decision in another window',
      [{ status: 409 }],
      'Already decided in another window',
      ['always-allow'],
    ],
  ])('shows the result when a permanent permission %s', async (_case, answers, text, calls) => {
    const sent = stubFetch(...answers);
    show(permission);
    press('Always allow');
    await screen.findByText(text);
    expect(sent.map(({ path }) => path.split('/').at(-1))).toEqual(calls);
  });

  it.each<[string, Parameters<typeof stubFetch>[0], string]>([
    [
      'a response without permission',
      { status: 403 },
      'You are not allowed to make this decision.',
    ],
    ['a lost connection', new Error('cut'), 'No connection to Tolva. The decision was not sent.'],
  ])('stays open and keeps the focus after %s', async (_case, answer, text) => {
    stubFetch(answer);
    const engine = show(permission);
    const allow = screen.getByRole('button', { name: 'Allow' });
    // `fireEvent.click` does not move the focus as a real click can, so the button is focused by
    // hand.
    allow.focus();
    press('Allow');
    expect((await screen.findByRole('alert')).textContent).toBe(text);
    // The button is disabled during the request and gets the focus back once it is enabled again,
    // hence the wait.
    await vi.waitFor(() => expect(document.activeElement).toBe(allow));
    expect(allow.matches(':enabled')).toBe(true);
    // The thread is loaded again after a failure too, not only after a decision that was accepted.
    expect(engine.loadThread).toHaveBeenCalled();
  });

  // Three different answers mean the same to the card: the request is no longer open.
  it.each([{ status: 404 }, { status: 409 }, { body: { outcome: 'unavailable' } }])(
    'shows that it was decided in another window (%j)',
    async (answer) => {
      stubFetch(answer);
      show(permission);
      screen.getByRole('button', { name: 'Allow' }).focus();
      press('Allow');
      await screen.findByText('Already decided in another window');
      // The pressed button is gone with the controls, so the focus moves to the frame of the card
      // instead of being lost.
      expect(document.activeElement).toBe(screen.getByRole('group', { name: 'Set it up?' }));
    },
  );
});

it('sends an option of a question unchanged, and a typed answer trimmed', async () => {
  const sent = stubFetch({ status: 500 }, {});
  // The spaces around the option are deliberate: the button is found as “By train”, but the body
  // must hold the option exactly as the card gave it.
  show({ requestType: 'question', options: ['Allow', ' By train '] });
  press('By train');
  await screen.findByRole('alert');
  const field = screen.getByRole('textbox', { name: 'Your answer…' });
  // The field is still empty here, so this submit sends nothing. The two bodies expected below
  // leave no room for a third.
  fireEvent.submit(field);
  fireEvent.change(field, { target: { value: ' On foot ' } });
  fireEvent.submit(field);
  await screen.findByText('Answer: On foot');
  expect(sent.map((request) => request.body)).toMatchObject([
    { behavior: 'answer', message: ' By train ' },
    { behavior: 'answer', message: 'On foot' },
  ]);
});
