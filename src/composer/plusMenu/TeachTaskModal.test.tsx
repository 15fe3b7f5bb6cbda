import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { WorkspaceStore } from '../../shell/stores/types';
import { TeachTaskModal } from './TeachTaskModal';

afterEach(cleanup);

it('saves a skill only with a name and its steps', async () => {
  const calls: unknown[][] = [];
  // Makes an async recorder: note('add') called with 'scout' pushes ['add', 'scout']. The shared
  // array is what makes the order across different callbacks visible.
  const note =
    (name: string) =>
    async (...details: unknown[]) => {
      calls.push([name, ...details]);
    };
  const api = mockEngineCalls(new EngineClient(), { addSkillText: note('add') });
  const workspaceStore = { loadSkills: note('load') };
  render(
    inWorkspace(
      <TeachTaskModal
        botId="scout"
        botName="Scout"
        onClose={note('close')}
        onSaved={note('saved')}
      />,
      {
        engine: { api } as EngineState,
        workspaceStore: workspaceStore as unknown as WorkspaceStore,
      },
    ),
  );
  const fill = (label: string, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  // The hidden option also finds a button that counts as outside the accessibility tree.
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save skill', hidden: true });
  // Three spaces trim to an empty name, so the button must stay disabled although the steps are
  // filled in.
  fill('Skill name', '   ');
  fill('How to do the task', ' Read, then write. ');
  expect(save.disabled).toBe(true);
  fill('Skill name', ' Report ');
  fireEvent.click(save);
  // Saving takes several async steps, so the comparison is retried. It matches the whole list: the
  // skill is added before the skills are reloaded, onSaved comes last, and a call to onClose would
  // make it fail.
  await vi.waitFor(() =>
    expect(calls).toEqual([
      ['add', 'scout', 'Report', 'Read, then write.'],
      ['load', 'scout'],
      ['saved'],
    ]),
  );
});
