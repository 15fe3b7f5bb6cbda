/*
 * Renders VaultEditor for an existing login with a stale copy of the record, changes the username
 * and saves. The expected patch proves that the untouched address rule is taken from the vault at
 * the time of saving, not from the record the form was opened with.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { Action } from '../../shell/kit/useAction';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';
import { VaultEditor } from './VaultEditor';

afterEach(cleanup);

it('keeps an address rule that was changed elsewhere while a login was edited', async () => {
  const { api, method } = fakeClient();
  const record = { id: 'l', site: 'a.example', bots: [], exactHost: true, updatedAt: 0 };
  // The form starts from exactHost true, while the vault already answers false; this difference is
  // what the test depends on.
  method('getVault').mockResolvedValue({ secrets: [], logins: [{ ...record, exactHost: false }] });
  const updateVaultLogin = vi.fn(async () => {});
  const run: Action['run'] = async (_, work) => (await work()) !== false;
  const saving = { running: null, error: null, run } as unknown as Action;
  const target = { kind: 'login', record } as never;
  const engine = { ...fakeEngine({ bots: [] }).state, api } as never;
  const workspaceStore = { updateVaultLogin } as never;
  const editor = <VaultEditor target={target} saving={saving} onClose={() => {}} />;
  render(inWorkspace(editor, { engine, workspaceStore }));
  fireEvent.change(screen.getByLabelText('Login'), { target: { value: 'ann' } });
  // The async act waits for the chain behind the click: load the vault, build the patch, call the
  // store.
  await act(async () => void fireEvent.click(screen.getByText('Save replacement')));
  expect(updateVaultLogin).toHaveBeenCalledWith('l', { username: 'ann', exactHost: false });
});
