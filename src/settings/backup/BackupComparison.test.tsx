import { cleanup, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { BackupComparison } from './BackupComparison';

it('leaves out figures that the engine does not report', async () => {
  const { previewBackup } = await vi.importActual<typeof import('../../engine/endpoints/backup')>(
    '../../engine/endpoints/backup',
  );
  const answerWith = (answer: object) => ({
    request: async (_path: string, _init: object, read: (answer: object) => unknown) =>
      read(answer),
  });
  const showPreview = async (answer: object) => {
    const client = answerWith(answer) as unknown as Parameters<typeof previewBackup>[0];
    const preview = await previewBackup(client, 'id', 'password');
    render(inWorkspace(<BackupComparison preview={preview} />));
    const rows = screen.queryAllByRole('row').map((row) => row.textContent);
    cleanup();
    return rows;
  };
  expect(await showPreview({ ok: true })).toEqual([]);
  const older = { threads: 1, messages: 0, here: { threads: 2, messages: 3 } };
  expect((await showPreview(older)).slice(1)).toEqual(['Chats12', 'Messages03']);
});
