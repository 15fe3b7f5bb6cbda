/*
 * Tests the SSH panel as a whole, from clicks down to the requests it sends, with `fetch` replaced
 * by a stub. Each test lists the answers in the order in which the panel asks for them, so an
 * additional or missing request shifts all later ones. The first answer is the server list that
 * the panel loads when it appears. The tests cover host key confirmation, focus after elements
 * disappear, merging of edits, and the effect of archiving on an open form.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { SshServersPanel } from './SshServersPanel';

// The stubbed `fetch` is a global, so it would stay in place for the next test if it were not
// removed.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/**
 * The result has to pass `isFingerprint`, or `testVpsServer` would report an error instead of
 * asking for confirmation. Different letters give different keys.
 */
const key = (letter: string) => `SHA256:${letter.repeat(43)}`;
/**
 * Leaves out the port, the sign-in method and the status, for which `parseVpsServer` has
 * fallbacks.
 */
const server = { id: 's', label: 'Home', host: 'home.example', username: 'ann' };

it('asks before trusting a new or changed host key', async () => {
  // `known` already has key A, while the answer to the check reports key B, so the dialog has to
  // show both.
  const known = { ...server, status: 'reachable', hostKeyFingerprint: key('A') };
  const shown = { code: 'host_key_changed', hostKeyFingerprint: key('B'), server: known };
  // The answers belong to the list, the first check, the second check and the check with the
  // trusted key. The third has a server without a fingerprint, which makes the same key B appear
  // as a first contact.
  const sent = stubFetch(
    { body: { servers: [known, { ...server, id: 'old', archivedAt: 1 }] } },
    { status: 409, body: shown },
    { status: 409, body: { ...shown, server } },
    { body: { server: { ...known, hostKeyFingerprint: key('B') } } },
  );
  render(inWorkspace(<SshServersPanel formOpen={false} onFormOpen={() => {}} />));
  // `findByRole` fails on more than one match, so this also proves that the archived server has no
  // check button.
  fireEvent.click(await screen.findByRole('button', { name: 'Check' }));

  const dialog = await screen.findByRole('alertdialog');
  expect(dialog.textContent).toContain(key('A'));
  expect(dialog.textContent).toContain(key('B'));
  const reject = screen.getByRole('button', { name: "Don't trust" });
  // For a changed key, refusing is the emphasized choice.
  expect(reject.className).toContain('button--primary');
  fireEvent.click(reject);
  expect((await screen.findByRole('alert')).textContent).toContain('no connection was made');
  // Still only the list and the first check: rejecting sends nothing to the server.
  expect(sent).toHaveLength(2);

  fireEvent.click(screen.getByRole('button', { name: 'Check' }));
  expect((await screen.findByRole('alertdialog')).textContent).toContain('for the first time');
  fireEvent.click(screen.getByRole('button', { name: /^Fingerprint matches/ }));
  expect((await screen.findByRole('status')).textContent).toContain('reachable over SSH');
  // The fourth request must contain exactly the fingerprint that the dialog showed.
  expect(sent[3]?.body).toEqual({ trustHostKey: true, hostKeyFingerprint: key('B') });
});

it('keeps the focus in the panel when the last server is archived', async () => {
  stubFetch({ body: { servers: [server] } }, { body: { ok: true } });
  const { container } = render(
    inWorkspace(<SshServersPanel formOpen={false} onFormOpen={() => {}} />),
  );
  fireEvent.click(await screen.findByRole('button', { name: 'Archive…' }));
  const cancel = screen.getByRole('button', { name: 'Cancel' });
  // Opening the question replaces the buttons of the row, so the focus has to move to the harmless
  // choice, and back to the opener after cancelling.
  expect(document.activeElement).toBe(cancel);
  fireEvent.click(cancel);
  const opener = screen.getByRole('button', { name: 'Archive…' });
  expect(document.activeElement).toBe(opener);
  fireEvent.click(opener);
  const confirm = screen.getByRole('button', { name: 'Archive' });
  // `fireEvent.click` does not move the focus as a real click can, so the button is focused by
  // hand. Otherwise its removal would not take the focus away.
  confirm.focus();
  fireEvent.click(confirm);
  expect((await screen.findByRole('status')).textContent).toContain('Home was archived');
  // The row with the focused button is gone, and the panel itself has taken the focus.
  expect(document.activeElement).toBe(container.querySelector('[data-vps83]'));
});

it('edits a server in place without undoing other changes, and restores an archived one', async () => {
  // A server whose last check failed, to be repaired by choosing another sign-in method.
  const refused = { ...server, authType: 'ssh_agent', status: 'auth_failed', problem: 'No key.' };
  const old = { ...server, id: 'old', label: 'Cellar', archivedAt: 1 };
  // Saving takes three requests: the list is loaded again, the merged form is sent, and the server
  // is tested. The last answer is for restoring "Cellar".
  const sent = stubFetch(
    { body: { servers: [refused, old] } },
    { body: { servers: [{ ...refused, label: 'Renamed elsewhere' }, old] } },
    { body: { server: { ...server, keyPath: '~/.ssh/home', authType: 'key_path' } } },
    { body: { server: { ...server, status: 'reachable' } } },
    { body: { server: { ...old, archivedAt: null } } },
  );
  render(inWorkspace(<SshServersPanel formOpen={false} onFormOpen={() => {}} />));
  fireEvent.click(await screen.findByRole('button', { name: 'Edit' }));
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Edit' }));
  fireEvent.click(screen.getByRole('button', { name: 'Edit' }));
  expect(screen.getByLabelText<HTMLInputElement>('Host').value).toBe('home.example');
  fireEvent.click(screen.getByRole('radio', { name: 'Key path' }));
  const path = screen.getByLabelText('Private key path');
  fireEvent.change(path, { target: { value: '~/.ssh/home' } });
  fireEvent.click(screen.getByRole('button', { name: 'Save and test' }));
  expect((await screen.findByRole('status')).textContent).toContain('reachable over SSH');
  // The label comes from the reloaded list because the user did not touch it, while the method and
  // the path come from the form.
  expect(sent[2]).toMatchObject({
    path: '/api/tolva-vps/servers/s',
    body: {
      label: 'Renamed elsewhere',
      host: 'home.example',
      authType: 'key_path',
      keyPath: '~/.ssh/home',
    },
  });
  expect(screen.queryByRole('button', { name: 'Save and test' })).toBeNull();

  // Only the active server can be checked. After the restore below there are two such buttons.
  expect(screen.getAllByRole('button', { name: 'Check' })).toHaveLength(1);
  fireEvent.click(screen.getByRole('button', { name: 'Restore' }));
  expect(await screen.findByText('Cellar is back in the list.')).toBeTruthy();
  expect(screen.getAllByRole('button', { name: 'Check' })).toHaveLength(2);
});

it('closes the form of an archived server, and lists the last tested server at the end', async () => {
  const next = { ...server, id: 'next', label: 'Attic' };
  stubFetch(
    { body: { servers: [server, next] } },
    { body: { server: { ...server, status: 'reachable' } } },
    { body: { ok: true } },
  );
  render(inWorkspace(<SshServersPanel formOpen={false} onFormOpen={() => {}} />));
  // Presses the first button with this name, as both rows have the same ones. `getAllByRole`
  // throws if there is none, so the condition merely satisfies the type checker.
  const press = (name: string) => {
    const [button] = screen.getAllByRole('button', { name });
    if (button) fireEvent.click(button);
  };
  await screen.findByText('Attic');
  press('Check');
  await screen.findByText(/reachable over SSH/);
  // The checked server "Home" has moved behind "Attic". The first buttons, which `press` uses from
  // here on, therefore belong to "Attic", and it is the one edited and archived.
  expect(screen.getAllByRole('listitem').at(-1)?.textContent).toContain(server.label);
  press('Edit');
  expect(screen.getByRole('button', { name: 'Save and test' })).toBeTruthy();
  press('Archive…');
  press('Archive');
  await screen.findByText(/was archived/);
  // The archived server is no longer among the active ones, so its form has nothing left to edit.
  expect(screen.queryByRole('button', { name: 'Save and test' })).toBeNull();
});
