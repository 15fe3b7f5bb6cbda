/*
 * These tests cover the editor for what guests may do on the owner's computer, above all the notes
 * below its name fields. The editor is controlled, so most tests pass a fixed value and look at
 * one render. The last test types into the fields and needs the Editor wrapper, which feeds each
 * change back in.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { SharingApi } from '../../engine/endpoints/sharing';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { defaultGuestScopes } from '../sharePresets';
import { ComputerScopesEditor } from './ComputerScopes';

// Puts the real findMissing back, so that its spy does not reach another test.
afterEach(() => vi.restoreAllMocks());

it('allows guests to use local AI subscriptions with a switch', () => {
  const onChange = vi.fn();
  const value = defaultGuestScopes(false);
  render(inWorkspace(<ComputerScopesEditor botId="a" value={value} onChange={onChange} />));
  fireEvent.click(screen.getByRole('switch', { name: 'Local AI subscriptions' }));
  // The callback receives the complete choice with localAi replaced, not just the changed part.
  expect(onChange).toHaveBeenCalledWith({ ...value, localAi: { on: true } });
});

it('says at once that a folder of programs stays closed to guests', () => {
  const value = defaultGuestScopes(false);
  // The last two belong to programs, and one of them is written with a backslash. The first is an
  // ordinary folder and must not be named in the note.
  const folders = ['~/Projects', '~/.config/nvim', '~\\AppData'];
  // The folder field and its notes are rendered only while the switch for files is on.
  const files = { ...value.files, on: true, folders };
  render(
    inWorkspace(<ComputerScopesEditor botId="a" value={{ ...value, files }} onChange={vi.fn()} />),
  );
  // All notes share one element, so comparing its whole text also proves that no other note was
  // added.
  expect(screen.getByText(/^Guests can't open/).textContent).toBe(
    "Guests can't open ~/.config/nvim, ~\\AppData: programs keep settings and keys there.",
  );
});

it('says at once that guests can only read some folders of the system', () => {
  const value = defaultGuestScopes(false);
  const folders = ['~/Projects', '/opt/shop', 'C:\\Program Files\\Shop'];
  const show = (mode: typeof value.files.mode) => {
    const scopes = { ...value, files: { on: true, mode, folders } };
    render(inWorkspace(<ComputerScopesEditor botId="a" value={scopes} onChange={vi.fn()} />));
    return screen.queryByText(/^Guests can't change everything in \/opt\/shop, C:.*Shop:/);
  };
  // The order of these two checks matters. Both renders stay in the document, so the note from a
  // read_write render made first would still be found by the check for read_only.
  expect(show('read_only')).toBeNull();
  expect(show('read_write')).toBeTruthy();
});

/**
 * Keeps the choice in state, so that typed names come back as props. Apps are switched on from the
 * start, because their field is hidden otherwise.
 */
function Editor() {
  const [value, setValue] = useState({
    ...defaultGuestScopes(false),
    apps: { on: true, allowed: [] as string[] },
  });
  return <ComputerScopesEditor botId="a" value={value} onChange={setValue} />;
}

it('names the folders and apps that do not exist, until they are corrected', async () => {
  // The folder ~/.ssh is absent here as well, yet the note below must name only ~/Leters, because
  // closed folders are left out of the missing ones.
  const existing = ['~/Letters', 'github'];
  const findMissing = vi
    .spyOn(SharingApi, 'findMissing')
    .mockImplementation(async (_kind, _botId, names) =>
      names.filter((name) => !existing.includes(name)),
    );
  render(inWorkspace(<Editor />));
  const type = (name: string, value: string) =>
    fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } });
  type('Folders (optional)', '~/Letters, ~/Leters, ~/.ssh');
  type('Apps & tools', 'github, Git-Server');
  expect(await screen.findByText(/Not found on the computer: ~\/Leters\.$/)).toBeTruthy();
  expect(await screen.findByText(/Not connected to this bot: Git-Server\.$/)).toBeTruthy();
  // One call for the folders and one for the apps, so the empty app list at the start asked for
  // nothing.
  expect(findMissing).toHaveBeenCalledTimes(2);
  type('Folders (optional)', '~/Letters');
  // This check does not wait, so the note has to go as soon as the name is corrected, not after
  // the next answer.
  expect(screen.queryByText(/^Not found on the computer/)).toBeNull();
});
