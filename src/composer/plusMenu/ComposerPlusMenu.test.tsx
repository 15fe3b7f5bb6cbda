/*
 * Tests the plus menu through its visible roles: it opens the menu, checks which entries are
 * offered, chooses the checkbox entry, and then checks the order of closing and acting and where
 * the focus ends up.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { ComposerPlusMenu } from './ComposerPlusMenu';

afterEach(cleanup);

it('closes the menu before running an action, and hides unavailable actions', async () => {
  // The assertion sits inside the mock, so it checks the menu at the moment the action runs. If it
  // throws, the call does not count as returned and the wait below fails.
  const toggle = vi.fn(() => expect(screen.queryByRole('menu')).toBeNull());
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
  // The entries are imported on opening, so the menu appears only after a wait.
  await screen.findByRole('menu');
  // An entry's accessible name is its title followed by its note, hence a pattern for the start
  // alone.
  expect(screen.getByRole('menuitem', { name: /^Skills/ })).toBeTruthy();
  expect(screen.queryByRole('menuitem', { name: /^Apps/ })).toBeNull();
  const work = screen.getByRole('menuitemcheckbox', { checked: true });
  fireEvent.click(work);
  await vi.waitFor(() => expect(toggle).toHaveReturned());
  // The chosen entry had no focus to keep once it was removed; closing hands the focus to the plus
  // button.
  expect(document.activeElement).toBe(button);
  expect(never).not.toHaveBeenCalled();
});
