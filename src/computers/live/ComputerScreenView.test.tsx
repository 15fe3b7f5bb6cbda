/*
 * Renders the whole view for a computer of type personal_bridge against a stubbed network. It
 * checks that the list of recent steps is cut short with its sensitive row masked, and that taking
 * over says the bot keeps working instead of claiming a pause.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { parseComputerList } from '../shared/computerRecord';
import { ComputerScreenView } from './ComputerScreenView';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

it('shows the last steps without secrets, and no notice of a pause on own hardware', async () => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  // Ids run from 0 for 'five' to 4 for 'one'. The view keeps the first four rows, so 'one' is
  // dropped.
  const rows = ['five', 'four', 'three', 'two', 'one'].map((summary, id) => ({
    ...{ id, at: id, summary },
    sensitive: summary === 'five',
  }));
  // Other paths answer 404. Taking over still works, because own hardware needs no session
  // request.
  vi.stubGlobal('fetch', async (path: string) =>
    Response.json({ rows }, { status: path.includes('/audit') ? 200 : 404 }),
  );
  const [computer] = parseComputerList([{ computerId: 'mac', type: 'personal_bridge' }]).computers;
  if (!computer) throw new Error('This is no computer.');
  const ignore = () => {};
  render(inWorkspace(<ComputerScreenView computer={computer} onAudit={ignore} onClose={ignore} />));
  expect(await screen.findByText(/Hidden input \(content not saved\)/)).toBeTruthy();
  expect(screen.getAllByRole('listitem')).toHaveLength(4);
  fireEvent.click(screen.getByRole('button', { name: 'Take over' }));
  expect(await screen.findByText(/it keeps working/)).toBeTruthy();
  expect(screen.queryByText(/the bot is paused/)).toBeNull();
});
