/*
 * Renders the backup card with a fake engine client and drives it through its visible labels and
 * buttons. Each server answer is set on a mocked client method before the press that uses it, and
 * the assertions read the resulting text, focus, scrolling or buttons. The client is shared by the
 * tests, while the rendered card is removed after each one.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';
import { BACKUP_SECTION_ID, BackupSettings } from './BackupSettings';

afterEach(cleanup);

const { api, method } = fakeClient();
const open = () => {
  // Puts the mocked api into the engine state, so the requests of the card reach the mocks set
  // through method.
  const engine = Object.assign(fakeEngine().state, { api });
  render(inWorkspace(<BackupSettings />, { engine }));
  // The password has 21 characters, above the minimum of 12; with a shorter one the export and
  // preview buttons would stay disabled.
  fireEvent.change(screen.getByLabelText('Archive password'), {
    target: { value: 'correct horse battery' },
  });
};
/**
 * The async act lets the promises started by the click settle, so the assertions that follow see
 * the finished state.
 */
const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

it('shows that an archive no longer exists when the engine responds with 404', async () => {
  method('startBackup').mockResolvedValue({ state: 'running' });
  // Status 0 is not a 404, so the failure is passed on and the last known state, creating, must
  // stay on screen.
  method('getBackupJob').mockRejectedValueOnce(new EngineError('', 0));
  open();
  await press('Export all');
  await press('Check readiness');
  expect(screen.getByText(/^Status/).textContent).toBe('Status: creating');
  // With 404 the failure becomes a failed job, whose reason appears in the status line.
  method('getBackupJob').mockRejectedValue(new EngineError('', 404));
  await press('Check readiness');
  expect(screen.getByText(/^Status/).textContent).toContain('this archive no longer exists');
});

it('offers the download at once if the archive is ready when the engine responds', async () => {
  method('startBackup').mockResolvedValueOnce({ state: 'ready', id: 'a', filename: 'a.tolva' });
  open();
  await press('Export all');
  expect(screen.getByRole('button', { name: 'Download a.tolva' })).toBeTruthy();
  expect(screen.getByRole('status').textContent).toBe('Archive status updated.');
});

it('can get the focus when the settings search leads to it', () => {
  open();
  document.getElementById(BACKUP_SECTION_ID)?.focus();
  expect(document.activeElement?.id).toBe(BACKUP_SECTION_ID);
});

it('scrolls to the outcome, which appears below everything else', async () => {
  const scroll = vi.fn();
  // Replacing the method on the prototype records every call, and the mock's contexts tell which
  // element each call was made on.
  HTMLElement.prototype.scrollIntoView = scroll;
  method('startBackup').mockRejectedValueOnce(new EngineError('', 404));
  method('startBackup').mockResolvedValue({ state: 'running' });
  open();
  await press('Export all');
  // The whole list is compared, so one failed export must scroll exactly once, to the error.
  expect(scroll.mock.contexts).toEqual([screen.getByRole('alert')]);
  await press('Export all');
  expect(scroll.mock.contexts.at(-1)).toBe(screen.getByRole('status'));
});

it('hides the previous archive when the next upload is rejected', async () => {
  method('uploadBackup').mockResolvedValueOnce({ id: 'old' });
  // Figures of the current workspace. The archive below copies them and overrides only bots and
  // messages, so the other rows show equal numbers.
  const here = {
    bots: 8,
    botNames: ['Ada'],
    threads: 3,
    messages: 12,
    files: 0,
    newestAt: null,
    rooms: 2,
  };
  // Noon UTC is still January 2 in local time for offsets from -12 hours to just under +12.
  const savedAt = Date.UTC(2026, 0, 2, 12);
  const closed = {
    mcpServers: [{ name: 'helper', target: 'sh -c x' }],
    sshServers: [{ name: 'Box', target: 'ada@192.168.0.9:22' }],
    browser: { localNetwork: true, proxy: 'socks5://192.168.0.1:1080' },
  };
  // Two kinds with labels and two without, to cover both separate rows and the combined one.
  const corrections = [
    { table: 'routines', count: 1, names: ['Tea'] },
    { table: 'messages', count: 1500, names: [] },
    { table: 'usage', count: 2, names: [] },
    { table: 'notes', count: 1, names: [] },
  ];
  const checked = { savedAt, ...closed, corrections, here };
  const contents = { ...here, bots: 1, messages: 1200, ...checked };
  method('previewBackup').mockResolvedValue(contents);
  open();
  const chooseFile = () =>
    act(async () =>
      fireEvent.change(screen.getByLabelText('Upload backup file'), {
        target: { files: [new File(['x'], 'copy.tolva')] },
      }),
    );
  await chooseFile();
  const preview = screen.getByRole('button', { name: 'Preview' });
  // This click is not awaited, so the spinner can be seen while the request is pending. The empty
  // act below then lets the request finish.
  fireEvent.click(preview);
  expect(preview.querySelector('.spinner')).toBeTruthy();
  await act(async () => {});
  expect(preview.querySelector('.spinner')).toBeNull();
  expect(screen.getByText(/^Saved on Jan 2, 2026/)).toBeTruthy();
  const rows = screen.getAllByRole('row').map((row) => row.textContent);
  // The cells are label, archive and current workspace: one bot named Ada against eight, of which
  // seven are unnamed.
  expect(rows).toContain('BotsAdaAda, +7');
  expect(rows).toContain('Messages1,20012');
  expect(rows).toContain('Project rooms22');
  // Covers both lists in page order: first what comes back switched off, then the corrections,
  // where 2 + 1 gives Other: 3. The local network row ends in a space because its target is empty.
  expect(screen.getAllByRole('listitem').map((item) => item.textContent)).toEqual([
    'helper sh -c x',
    'SSH server Box, to be tested again: ada@192.168.0.9:22',
    'Local network access of the bots’ browser ',
    'Proxy of the bots’ browser: socks5://192.168.0.1:1080',
    ...['Automations: Tea', 'Messages: 1,500', 'Other: 3'],
  ]);
  expect(screen.getByRole('button', { name: 'Restore from archive' })).toBeTruthy();
  // The old upload is dropped before the new request is sent, so a rejection cannot bring its
  // restore button back.
  method('uploadBackup').mockRejectedValueOnce(new EngineError('', 400));
  await chooseFile();
  expect(screen.queryByRole('button', { name: 'Restore from archive' })).toBeNull();
});
