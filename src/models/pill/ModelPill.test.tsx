/*
 * Follows one visit to the pill: the status button of an account that is not signed in, the panel,
 * a new choice, and closing with Escape.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { makeBot, settle } from '../../shell/engineState/testEngine';
import { makeInstance } from '../testing/makeInstance';
import { option, renderWithModels } from '../testing/renderWithModels';
import { ModelPill } from './ModelPill';

const effort = { efforts: ['low', 'high'] };
const home = makeInstance('home', 'Codex Home', {
  models: { default: 'gpt', options: [option('gpt', effort), option('mini')] },
});
const off = makeInstance('off', 'Codex Off', { authenticated: false });

const click = (element: HTMLElement) =>
  act(async () => {
    fireEvent.click(element);
    await settle();
  });

beforeEach(() => localStorage.clear());
afterEach(cleanup);

it('opens the model chooser from the pill and restores the focus', async () => {
  // A wide window gives the panel form instead of the sheet for narrow screens.
  vi.stubGlobal('innerWidth', 1280);
  const onConnect = vi.fn();
  const pill = <ModelPill botId="a" threadId="a-main" onConnect={onConnect} />;
  // The account is in the list but not signed in, which is the case that brings up the status
  // button.
  const modelSelection = { instanceId: 'off', model: 'gpt' };
  const { saved } = renderWithModels(pill, [makeBot('a', { modelSelection })], [home, off]);
  await click(screen.getByRole('button', { name: 'Sign-in required' }));
  expect(onConnect).toHaveBeenCalledOnce();

  const trigger = screen.getByRole('button', { name: 'Model: gpt. Change' });
  await click(trigger);
  // The panel is loaded lazily, so the query has to wait for it.
  expect(await screen.findByRole('dialog', { name: 'Choose model: a' })).toBeTruthy();
  await click(screen.getByRole('radio', { name: 'mini' }));
  // The new choice changes the account along with the model, from 'off' to 'home'.
  expect(saved).toEqual([{ instanceId: 'home', model: 'mini' }]);
  fireEvent.keyDown(document.activeElement ?? document.body, { key: 'Escape' });
  expect(screen.queryByRole('dialog')).toBeNull();
  // Without the focus going back, keyboard users would lose their place once the dialog is gone.
  expect(document.activeElement).toBe(trigger);
  // The selection now points to a ready account, so the status button has gone.
  expect(screen.queryByRole('button', { name: 'Sign-in required' })).toBeNull();
  vi.unstubAllGlobals();
});
