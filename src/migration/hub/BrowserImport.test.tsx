import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { onPageEvent } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { SettingsStore } from '../../shell/stores/types';
import { BrowserImport } from './BrowserImport';

const press = async (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

it('opens a chosen archive in the import window, as if it was dropped', async () => {
  const opened = vi.fn();
  const stop = onPageEvent('tolva:migration-hub', opened);
  render(inWorkspace(<BrowserImport />));
  const file = new File(['PK'], 'ChatGPT.ZIP');
  const picker = screen.getByLabelText<HTMLInputElement>('Choose file', { selector: 'input' });
  expect(picker.accept).toContain('.zip');
  await act(async () => fireEvent.change(picker, { target: { files: [file] } }));
  expect(opened.mock.calls[0]?.[0]).toMatchObject({ file });
  expect(screen.queryByRole('alert')).toBeNull();
  stop();
  cleanup();
});

it('imports an export of up to 4 MB only after a preview', async () => {
  const importTeam = vi.fn().mockRejectedValueOnce(new EngineError('', 500));
  importTeam.mockResolvedValue({ bots: [{}], routines: 0, offeredSkills: 2, skipped: 1 });
  const settingsStore = { ...createStore({}), importTeam } as unknown as SettingsStore;
  render(inWorkspace(<BrowserImport />, { settingsStore }));
  const file = new File(['{}'], 'large.json');
  Object.defineProperty(file, 'size', { value: 5 * 1024 * 1024 });
  const picker = screen.getByLabelText('Choose file', { selector: 'input' });
  await act(async () => fireEvent.change(picker, { target: { files: [file] } }));
  expect(screen.getByRole('alert').textContent).toMatch(/over 4 MB/);

  const bots = Array.from({ length: 10 }, (_, index) => ({
    name: `Bot ${index}`,
    memories: ['x'],
  }));
  const text = `Here: ${JSON.stringify({ format: 'grok-bot-export', version: 1, bots })} Done.`;
  fireEvent.change(screen.getByRole('textbox'), { target: { value: text } });
  expect(screen.queryByRole('alert')).toBeNull();
  await press('Show preview');
  expect(screen.getByText('And 2 more agents.')).toBeTruthy();
  expect(importTeam).not.toHaveBeenCalled();
  await press('Import 10 agents');
  expect(screen.getByRole('alert')).toBeTruthy();
  await press('Import 10 agents');
  expect(screen.getByRole('status').textContent).toContain(
    'Agents added: 1; routines: 0; skills awaiting review: 2; records skipped: 1.',
  );
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('');
});
