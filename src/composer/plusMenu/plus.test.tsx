/*
 * Covers the two parts of the plus feature in one place: the menu with its entries, and the dialog
 * that teaches a bot a task. Both tests work through roles and labels, and both end in a wait
 * because the results arrive asynchronously.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { I18nProvider } from '../../i18n/I18nProvider';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { WorkspaceStore } from '../../shell/stores/types';
import { ComposerPlusMenu } from './ComposerPlusMenu';
import { TeachTaskModal } from './TeachTaskModal';

afterEach(cleanup);

it('closes the menu before running an action, and hides unavailable actions', async () => {
  const toggle = vi.fn(() => expect(screen.queryByRole('menu')).toBeNull());
  // One mock stands for all the callbacks that must stay silent, so a single check at the end
  // covers them. Passing it as onSkills also makes that entry appear, while onApps is left out to
  // make its entry disappear.
  const never = vi.fn();
  const others = { onAttach: never, onCamera: never, onPhotos: never, onPaste: never };
  render(
    <I18nProvider>
      <ComposerPlusMenu
        {...others}
        disabled={false}
        uploadBusy={false}
        workUntilDone
        onSkills={never}
        onTeach={never}
        onToggleWork={() => setTimeout(toggle)}
      />
    </I18nProvider>,
  );
  const button = screen.getByRole('button', { name: 'Add to message' });
  fireEvent.click(button);
  await screen.findByRole('menu');
  expect(screen.getByRole('menuitem', { name: /^Skills/ })).toBeTruthy();
  expect(screen.queryByRole('menuitem', { name: /^Apps/ })).toBeNull();
  const work = screen.getByRole('menuitemcheckbox', { checked: true });
  fireEvent.click(work);
  await vi.waitFor(() => expect(toggle).toHaveReturned());
  // Focus was inside the menu when the entry was chosen, so closing must return it to the button.
  expect(document.activeElement).toBe(button);
  expect(never).not.toHaveBeenCalled();
});

it('saves a skill only with a name and its steps', async () => {
  const calls: unknown[][] = [];
  // Each recorder adds its name and arguments to the same list, which keeps calls to the engine,
  // the store and the props in one sequence.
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
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save skill', hidden: true });
  fill('Skill name', '   ');
  fill('How to do the task', ' Read, then write. ');
  // A name of blanks alone is not enough, even with steps present.
  expect(save.disabled).toBe(true);
  fill('Skill name', ' Report ');
  fireEvent.click(save);
  // The expected values have lost their outer spaces: ' Report ' arrives as 'Report'. The nameless
  // ['saved'] shows that onSaved gets no arguments.
  await vi.waitFor(() =>
    expect(calls).toEqual([
      ['add', 'scout', 'Report', 'Read, then write.'],
      ['load', 'scout'],
      ['saved'],
    ]),
  );
});
