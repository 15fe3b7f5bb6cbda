/*
 * Renders computer rows against a stubbed `fetch` and finds the buttons by their accessible names.
 * The first test walks through the two-step disconnect, including a cancel in the middle. The
 * second checks that the button of one server can be told apart from that of another.
 */
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { I18nProvider } from '../../i18n/I18nProvider';
import { ComputerRows } from './ComputerRows';
import { parseComputerList } from './computerRecord';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

it('asks before disconnecting a server, and confirms it once the server is gone', async () => {
  const sent = stubFetch({});
  const { computers } = parseComputerList([
    { computerId: 'shed', type: 'byo_vps', status: 'online', label: 'shed' },
  ]);
  const rowsOf = (list: typeof computers) => (
    <I18nProvider>
      <ComputerRows list={list} onChanged={onChanged} />
    </I18nProvider>
  );
  // Plays the part of the parent that reloads the list: after the revoke, the server is gone.
  // `rerender` is declared one line later, which works because this callback runs only after the
  // render.
  const onChanged = vi.fn(() => rerender(rowsOf([])));
  const { rerender } = render(rowsOf(computers));
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

  press('Disconnect');
  press('Cancel');
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Disconnect' }));
  press('Disconnect');
  // Opening the question twice and cancelling it once has sent nothing, so `sent[0]` below is the
  // revoke itself.
  expect(sent).toHaveLength(0);
  press('Yes, disconnect');
  await waitFor(() => expect(screen.queryByRole('list')).toBeNull());
  expect(sent[0]?.path).toBe('/api/computers/shed/revoke');
  expect(screen.getByRole('status').textContent).toBe(
    'Access closed. Data on the server is untouched',
  );
});

it('groups the buttons of each server under its name', () => {
  const labels = ['shed', 'attic'];
  const { computers } = parseComputerList(
    labels.map((label) => ({ computerId: label, type: 'byo_vps', status: 'online', label })),
  );
  render(
    <I18nProvider>
      <ComputerRows list={computers} onChanged={() => {}} />
    </I18nProvider>,
  );
  for (const name of labels) {
    const group = screen.getByRole('group', { name: new RegExp(name) });
    expect(within(group).getAllByRole('button', { name: 'Disconnect' })).toHaveLength(1);
  }
});
