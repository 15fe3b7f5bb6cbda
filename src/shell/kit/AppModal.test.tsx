/*
 * Checks which events close an `AppModal`: a cancel aimed at the dialog itself, and a press beside
 * its content if the caller allows that. Events are fired directly at elements, so each case
 * controls the target that the handlers compare with the dialog.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { AppModal } from './AppModal';

it('keeps a window open when a provider or file dialog inside it is cancelled', () => {
  const onClose = vi.fn();
  const page = (inner: ReactNode) => (
    <I18nProvider>
      <AppModal title="window" onClose={onClose}>
        {inner}
        <input type="file" aria-label="file" />
      </AppModal>
    </I18nProvider>
  );
  const { rerender } = render(page(<div className="provider-dialog" />));
  // Returns whether the dialog prevented the browser's own reaction to the event.
  const cancel = (target: Element) => {
    const event = new Event('cancel', { bubbles: true, cancelable: true });
    fireEvent(target, event);
    return event.defaultPrevented;
  };
  // The cancel is prevented although `onClose` is not called: the element with the class
  // `provider-dialog` keeps the window open.
  expect(cancel(screen.getByRole('dialog'))).toBe(true);
  rerender(page(null));
  // A cancelled file dialog fires the same event as a cancelled dialog.
  cancel(screen.getByLabelText('file'));
  expect(onClose).not.toHaveBeenCalled();
  // With that element gone and the dialog as the target, the same event closes the window.
  cancel(screen.getByRole('dialog'));
  expect(onClose).toHaveBeenCalledOnce();
});

it('closes a window by a click beside it only if nothing in it could be lost', () => {
  const onClose = vi.fn();
  const page = (closesOnOutsideClick: boolean) => (
    <I18nProvider>
      <AppModal title="window" onClose={onClose} closesOnOutsideClick={closesOnOutsideClick}>
        text
      </AppModal>
    </I18nProvider>
  );
  const { rerender } = render(page(false));
  fireEvent.mouseDown(screen.getByRole('dialog'));
  rerender(page(true));
  // A selection that is dragged from the text past the edge ends with a click on the dialog.
  fireEvent.mouseDown(screen.getByText('text'));
  // The press began on the text, so this click alone must not close the window.
  fireEvent.click(screen.getByRole('dialog'));
  // Button 2 is the secondary mouse button, which must not close it either.
  fireEvent.mouseDown(screen.getByRole('dialog'), { button: 2 });
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.mouseDown(screen.getByRole('dialog'));
  expect(onClose).toHaveBeenCalledOnce();
});
