/*
 * Tests the panel through its rendered text, with the engine calls replaced and a workspace store
 * created on top of them. One test follows mailbox details from the typed fields to the request
 * body, the other a refresh that first succeeds and then fails. Queries use English texts, though
 * the components hand mostly Russian keys to the translator.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../engine/errors';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { createWorkspaceStore } from '../../shell/stores/workspaceStore';
import { fakeServers } from '../testing/fakeServers';
import { MailAndGithubPanel } from './MailAndGithubPanel';

/**
 * By default both services answer as signed out. `answers` is spread last, so a test replaces just
 * the calls it cares about.
 */
function show(answers: Parameters<typeof mockEngineCalls>[1] = {}) {
  const workspace = fakeServers();
  mockEngineCalls(workspace.api, {
    getEmail: async () => ({ state: 'signed-out', accounts: [] }),
    getGithub: async () => ({ state: 'signed-out', connected: false }),
    ...answers,
  });
  const workspaceStore = createWorkspaceStore(workspace.engine, workspace.api);
  render(inWorkspace(<MailAndGithubPanel />, { ...workspace, workspaceStore }));
}

const type = (label: string | RegExp, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

afterEach(cleanup);

it.each([
  ['automatically detected servers', {}, {}],
  [
    'an SMTP server entered by the user',
    { 'SMTP host': ' smtp.example.org ', 'SMTP port': '587' },
    { smtpHost: 'smtp.example.org', smtpPort: 587, smtpSecurity: 'tls' },
  ],
  [
    'an IMAP server entered by the user',
    { 'IMAP host': 'imap.example.org' },
    { imapHost: 'imap.example.org', imapPort: 993 },
  ],
])('adds a mailbox with %s', async (_, typed, expected) => {
  const addEmailAccount = vi.fn(async () => ({}));
  show({ addEmailAccount });
  fireEvent.click(await screen.findByRole('button', { name: 'Add mailbox' }));
  // The address must lose its outer spaces, and the password must keep them.
  type('Email', ' ada@example.org ');
  type('App password', ' pass word ');
  // The optional fields have a note after their label, so a label is matched by its beginning.
  for (const [label, value] of Object.entries(typed)) type(new RegExp(`^${label}`), value);
  fireEvent.click(screen.getByRole('button', { name: 'Check and connect' }));
  await screen.findByText('Mail verified and connected by the engine.');
  // Comparing the full list of calls proves both that one request was sent and that hosts left
  // blank add no keys.
  expect(addEmailAccount.mock.calls).toEqual([
    [{ address: 'ada@example.org', password: ' pass word ', ...expected }],
  ]);
});

it('shows "Mail status updated" only when the refresh succeeds', async () => {
  const getEmail = vi.fn(async () => ({ state: 'signed-out', accounts: [] }));
  show({ getEmail });
  const refresh = await screen.findByRole('button', { name: 'Refresh mail' });
  fireEvent.click(refresh);
  expect(await screen.findByText('Mail status updated.')).toBeTruthy();
  // From here on the call rejects. The second press must also remove the message left by the
  // first.
  getEmail.mockRejectedValue(new EngineError('down', 500));
  fireEvent.click(refresh);
  expect(await screen.findByText(/^Tolva temporarily cannot/)).toBeTruthy();
  expect(screen.queryByText('Mail status updated.')).toBeNull();
});
