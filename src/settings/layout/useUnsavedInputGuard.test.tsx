/*
 * Checks when the guard closes at once and when it asks first, by typing into a small window and
 * pressing its buttons. The events are fired on real elements, so they reach the listeners that
 * the guard puts on the document.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { useUnsavedInputGuard } from './useUnsavedInputGuard';

// Unmounting also stops the guard's document listeners, so they don't react to the next case.
afterEach(cleanup);

/**
 * Has a search field outside the form and a text field inside it. `hasFailed` shows an alert in
 * the form, which the guard takes as a failed save.
 */
function Window({ close, hasFailed }: { close: () => void; hasFailed: boolean }) {
  const { requestClose, confirmDialog } = useUnsavedInputGuard(close);
  return (
    <>
      <input aria-label="Find" type="search" />
      <form onSubmit={(event) => event.preventDefault()}>
        <input aria-label="Key" />
        {hasFailed && <p role="alert">Refused</p>}
        <button type="submit">Save</button>
      </form>
      <button type="button" onClick={requestClose}>
        Leave
      </button>
      {confirmDialog}
    </>
  );
}

/**
 * Focus has to come first, because the guard records a field's initial value at that moment.
 */
const write = (name: string, value: string) => {
  const field = screen.getByLabelText(name);
  fireEvent.focusIn(field);
  fireEvent.input(field, { target: { value } });
};
const press = (name: string) => fireEvent.click(screen.getByText(name));

// Columns: name, input steps, whether saving fails, whether the guard asks. A cleared form is back
// at its initial value, and new input cancels an earlier submit.
it.each([
  ['no input', () => {}, false, false],
  ['only a search text', () => write('Find', 'key'), false, false],
  ['a partly filled form', () => write('Key', 'sk'), false, true],
  [
    'a form that was cleared again',
    () => ['sk', ''].map((value) => write('Key', value)),
    false,
    false,
  ],
  ['a saved form', () => [write('Key', 'sk'), press('Save')], false, false],
  ['a form that failed to save', () => [write('Key', 'sk'), press('Save')], true, true],
  [
    'new input after saving',
    () => [write('Key', 'sk'), press('Save'), write('Key', 'sk-2')],
    false,
    true,
  ],
])('asks before closing only if there is unsaved input: %s', (_case, type, hasFailed, asks) => {
  const close = vi.fn();
  render(<Window close={close} hasFailed={hasFailed} />, { wrapper: I18nProvider });
  type();
  press('Leave');
  expect(close).toHaveBeenCalledTimes(asks ? 0 : 1);
  if (!asks) return;
  // The text is the English translation of the dialog button.
  press('Keep typing');
  expect(screen.queryByText('Keep typing')).toBeNull();
  press('Leave');
  press('Close without saving');
  // One call in total shows that neither the two requests nor «Keep typing» closed the window.
  expect(close).toHaveBeenCalledOnce();
});
