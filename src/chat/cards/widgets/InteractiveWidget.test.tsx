/*
 * Renders InteractiveWidget on a test engine and checks what a press submits, what runs in the
 * browser instead, and which entered values survive a reload. Widget trees are written as plain
 * objects, and readWidget turns them into the envelope that a message carries. The submit call is
 * a mock, so the tests read its recorded arguments. Expected labels and errors are the translated
 * English texts, not the Russian keys in the components.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { describe, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../../engine/errors';
import { createCardEngine, makeCardMessage, renderCard } from '../testCards';
import { InteractiveWidget } from './InteractiveWidget';
import { readWidget } from './testWidget';

/**
 * A test passes its own submitWidget if it needs a failure. The engine is returned so that calls
 * to loadThread can be counted.
 */
function show(root: object, submitWidget = vi.fn(async () => ({ ok: true, threadId: 't' }))) {
  const engine = createCardEngine();
  mockEngineCalls(engine.api, { submitWidget });
  const message = makeCardMessage({ widget: readWidget(root) });
  renderCard(<InteractiveWidget message={message} />, engine);
  return { engine, submitWidget };
}

/**
 * The query throws unless exactly one button has this name, so each press also checks that the
 * button is there.
 */
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

it('submits all values of a form once, and again after a failure', async () => {
  const submitWidget = vi.fn(async () => ({ ok: true, threadId: 't' }));
  // Only the first call is rejected. The second one falls back to the successful implementation
  // above.
  submitWidget.mockRejectedValueOnce(new EngineError('Engine unreachable', 0));
  const { engine } = show(
    {
      type: 'form',
      ref: 'trip',
      children: [
        { type: 'choiceList', name: 'way', allowOther: true, options: ['Train', 'Bus'] },
        { type: 'choiceList', name: 'days', multiple: true, options: ['Mon', 'Tue'] },
        { type: 'checkbox', name: 'bike', label: 'With a bicycle', defaultValue: 'true' },
        { type: 'input', name: 'people', defaultValue: '2' },
        { type: 'button', label: 'Book', submit: true },
      ],
    },
    submitWidget,
  );
  expect(screen.getByRole('checkbox').matches(':checked')).toBe(false);
  press('Other');
  fireEvent.change(screen.getByRole('textbox', { name: 'Other' }), { target: { value: 'Boat' } });
  // Pressing "Mon" twice selects and deselects it, so only "Tue" is left in the submitted list.
  press('Mon');
  press('Tue');
  press('Mon');
  press('Book');
  // The alert shows that the failed run is over. A press before that would be ignored, because the
  // form is disabled while it runs.
  await screen.findByRole('alert');
  press('Book');
  // This press comes while the retry is running and must have no effect: two calls are expected in
  // total, the failed one and one retry.
  press('Book');
  // The thread is reloaded after the failure and after the success, which makes two calls.
  await vi.waitFor(() => expect(engine.loadThread).toHaveBeenCalledTimes(2));
  // Choosing "Other" submits a marker under the field's name and the typed text under the name
  // with "Other" added: way and wayOther. The two fields that nobody touched are sent with their
  // default values.
  const values = { way: '__other__', wayOther: 'Boat', days: ['Tue'], bike: 'true', people: '2' };
  const action = { messageId: 'm', ref: 'trip', rev: 3, values, other: {} };
  expect(submitWidget.mock.calls).toEqual([
    ['b', 't', expect.any(String), action],
    ['b', 't', expect.any(String), action],
  ]);
});

// The first address shows that the case of the scheme does not matter. The second one is not
// opened, yet it is not submitted either, because a link action counts as handled in both cases.
describe('pressing a button', () => {
  it.each([
    [{ type: 'open_url', payload: { url: 'HTTPS://example.org/' } }, ['HTTPS://example.org/']],
    [{ type: 'open_url', payload: { url: 'javascript:alert(1)' } }, []],
  ])('opens only web links: %j', (onClickAction, opened) => {
    const open = vi.spyOn(window, 'open').mockReturnValue(null);
    const { submitWidget } = show({ type: 'button', ref: 'go', label: 'Go', onClickAction });
    press('Go');
    expect(open.mock.calls.map(([url]) => url)).toEqual(opened);
    expect(submitWidget).not.toHaveBeenCalled();
  });

  // The row stays pressable without an action and explains itself when pressed. The later press on
  // "Keep" must submit and also remove that error.
  it('shows an error for a row that has no engine action', async () => {
    const children = [{ type: 'listViewItem', label: 'Row' }];
    const { submitWidget } = show({ type: 'root', confirm: { label: 'Keep' }, children });
    press('Row');
    await screen.findByText('This button has no engine action');
    expect(submitWidget).not.toHaveBeenCalled();
    press('Keep');
    await vi.waitFor(() => expect(submitWidget).toHaveBeenCalled());
    expect(screen.queryByRole('alert')).toBeNull();
  });
});

// The inner card has a confirm label as well, so finding exactly one button proves that only the
// root's label is used.
it('shows only the confirm button of the root, and a note for an unknown element', () => {
  const inner = { type: 'card', confirm: { label: 'Inner' } };
  const children = [inner, { type: 'hologram' }, { type: 'text', text: 'Still here' }];
  const { submitWidget } = show({ type: 'root', confirm: { label: 'Keep' }, children });
  expect(screen.getAllByRole('button')).toHaveLength(1);
  expect(screen.getByText('This card element is not supported: hologram')).toBeTruthy();
  expect(screen.getByText('Still here')).toBeTruthy();
  press('Keep');
  // The key 3 picks the fourth argument of the call, which is the submitted action.
  expect(submitWidget.mock.calls[0]).toMatchObject({ 3: { ref: 'confirm' } });
});

it('keeps what was entered until the form is settled, but never a password', () => {
  const root = {
    type: 'form',
    children: [
      { type: 'input', name: 'name', label: 'Name', defaultValue: 'Nobody' },
      { type: 'input', name: 'pin', label: 'PIN', inputType: 'password' },
    ],
  };
  // Imitates a new page load: the card is unmounted and the storage event drops what is held in
  // memory, so a value that comes back was read from storage. The optional state is laid over the
  // envelope, for example to settle it.
  const reload = (state: object = {}) => {
    cleanup();
    window.dispatchEvent(new StorageEvent('storage'));
    const widget = { ...readWidget(root), ...state };
    renderCard(<InteractiveWidget message={makeCardMessage({ widget })} />, createCardEngine());
    return ['Name', 'PIN'].map((name) => screen.getByLabelText<HTMLInputElement>(name).value);
  };
  expect(reload()).toEqual(['Nobody', '']);
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Ada' } });
  fireEvent.change(screen.getByLabelText('PIN'), { target: { value: '7193' } });
  expect(reload()).toEqual(['Ada', '']);
  // Both storages are searched as a whole, so the PIN would be found under any key.
  expect(JSON.stringify([{ ...localStorage }, { ...sessionStorage }])).not.toContain('7193');
  // Once the widget is settled, the recorded answer "Grace" replaces the draft "Ada", and the
  // draft is removed from storage.
  expect(reload({ settled: true, answers: { name: 'Grace' } })).toEqual(['Grace', '']);
  expect(localStorage).toHaveLength(0);
});

// A settled widget without recorded answers still shows its fields, but disabled and with a note.
it('disables the inputs of a widget that was already answered', () => {
  const root = { type: 'column', children: [{ type: 'input', name: 'a' }] };
  const widget = { ...readWidget(root), settled: true } as const;
  const message = makeCardMessage({ widget });
  renderCard(<InteractiveWidget message={message} />, createCardEngine());
  expect(screen.getByRole('textbox').matches(':disabled')).toBe(true);
  expect(screen.getByText('Response sent')).toBeTruthy();
});
