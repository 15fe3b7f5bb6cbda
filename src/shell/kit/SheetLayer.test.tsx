/*
 * Tests how stacked layers share the Escape key and the focus, and when a click beside a sheet
 * closes it. The clock is faked, so delayed work in the layers runs only when `wait` moves it on.
 * Several tests render once and then swap the page with `rerender`, which opens or closes layers
 * within the same tree and lets the call counts of the spies add up.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { AppModal } from './AppModal';
import { ModalLayer } from './ModalLayer';
import { MoreMenu } from './MoreMenu';
import { SheetLayer } from './SheetLayer';

const show = (page: ReactNode) => render(<I18nProvider>{page}</I18nProvider>);
const pressEscape = (target: Element | Window = window) =>
  fireEvent.keyDown(target, { key: 'Escape' });
/**
 * Runs inside `act`, so that state updates made by the timers are rendered before the next check.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));

beforeEach(() => {
  vi.useFakeTimers();
  // The test page has no layout, so every element would count as hidden.
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockReturnValue(
    new DOMRect(0, 0, 10, 10),
  );
});

// Unmounts while the fake clock is still in place, so that timers are cleared on the same clock
// that started them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('closes only the topmost layer with Escape, and a menu before its layer', () => {
  const closeSheet = vi.fn();
  const closeModal = vi.fn();
  const page = (hasModal: boolean) => (
    <I18nProvider>
      <SheetLayer label="sheet" onClose={closeSheet}>
        <MoreMenu label="more" items={[{ label: 'one', onClick: () => {} }]} />
      </SheetLayer>
      {hasModal && (
        <ModalLayer title="modal" onClose={closeModal}>
          text
        </ModalLayer>
      )}
    </I18nProvider>
  );
  const { rerender } = render(page(true));
  pressEscape();
  // Both layers are open here, and only the modal, which is rendered last, may react.
  expect([closeModal.mock.calls.length, closeSheet.mock.calls.length]).toEqual([1, 0]);

  rerender(page(false));
  fireEvent.click(screen.getByRole('button', { name: 'more' }));
  // Fired on the body, so that the event bubbles through the document up to `window`, as a real
  // key press does.
  pressEscape(document.body);
  expect(screen.queryByRole('menu')).toBeNull();
  expect(closeSheet).not.toHaveBeenCalled();
  pressEscape();
  expect(closeSheet).toHaveBeenCalledOnce();
});

it('does not close a sheet with Escape while a window is open above it', () => {
  const closeSheet = vi.fn();
  show(
    <>
      <SheetLayer label="sheet" onClose={closeSheet}>
        text
      </SheetLayer>
      <AppModal title="window" onClose={() => {}}>
        text
      </AppModal>
    </>,
  );
  pressEscape();
  expect(closeSheet).not.toHaveBeenCalled();
});

it('moves the focus into an opened sheet, and back to its opener after closing', () => {
  const page = (sheet: ReactNode) => (
    <I18nProvider>
      <button type="button">opener</button>
      {sheet}
    </I18nProvider>
  );
  const { rerender } = render(page(null));
  screen.getByText('opener').focus();
  rerender(
    page(
      <SheetLayer label="sheet" onClose={() => {}}>
        <button type="button">first</button>
        <input data-r18-autofocus="" aria-label="marked" />
      </SheetLayer>,
    ),
  );
  wait(40);
  // The marked input gets the focus although the button comes first, since `findInitialFocus`
  // looks for the mark before it falls back to a button.
  expect(document.activeElement).toBe(screen.getByLabelText('marked'));

  // Another dialog replaces the sheet at once. It must not return the focus to the removed sheet.
  rerender(
    page(
      <AppModal title="window" onClose={() => {}}>
        <input aria-label="inner" />
      </AppModal>,
    ),
  );
  screen.getByLabelText('inner').focus();
  rerender(page(null));
  expect(document.activeElement).toBe(screen.getByText('opener'));
});

it('keeps a sheet open when the user clicks beside it after typing, if it may lose the input', () => {
  const closeSheet = vi.fn();
  const page = (keepsInput: boolean) => (
    <I18nProvider>
      <SheetLayer label="sheet" keepsInput={keepsInput} onClose={closeSheet}>
        <input />
      </SheetLayer>
    </I18nProvider>
  );
  const { rerender } = render(page(true));
  const clickBeside = () => fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  clickBeside();
  expect(closeSheet).toHaveBeenCalledTimes(1);
  fireEvent.input(screen.getByRole('textbox'), { target: { value: 'Nora' } });
  clickBeside();
  expect(closeSheet).toHaveBeenCalledTimes(1);
  pressEscape();
  rerender(page(false));
  clickBeside();
  // The three calls are the first click beside the sheet, Escape, and the last click with
  // `keepsInput` off. The click after typing added none, while Escape closes the sheet even then.
  expect(closeSheet).toHaveBeenCalledTimes(3);
});
