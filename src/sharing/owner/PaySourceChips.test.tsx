/*
 * Checks that the offer to notify the user appears only if the engine's answers allow it. A
 * stubbed `fetch` answers each request with the current `status` and records the feedback texts,
 * so the same component is rendered against two engines.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { PaySourceChips } from './PaySourceChips';

afterEach(cleanup);

it('promises a notice only where the engine can pass the wish on', async () => {
  // The stub reads this on each request, so assigning 404 later affects the second render without
  // a new stub.
  let status = 200;
  const sent: unknown[] = [];
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    if (path === '/api/feedback') sent.push(JSON.parse(String(init.body)).text);
    return new Response('{}', { status });
  });
  // The async `act` lets the requests made on mounting settle before anything is checked.
  const show = () =>
    act(async () => {
      render(inWorkspace(<PaySourceChips hasSubscription hasPool={false} />));
    });
  await show();
  const [first] = screen.getAllByRole('button', { name: 'Notify me' });
  fireEvent.click(first as HTMLElement);
  expect(sent).toEqual(['[notify-demand] share-bridge-mac']);
  expect(screen.getByText(/^We'll tell you here as soon as Mac works/)).toBeTruthy();
  cleanup();

  status = 404;
  await show();
  // Shows that the chips did render, so the missing buttons below are not the result of an empty
  // screen.
  expect(screen.getByText('My Mac')).toBeTruthy();
  expect(screen.queryByText(/We'll tell you/)).toBeNull();
  expect(screen.queryByRole('button')).toBeNull();
});
