/*
 * Renders the kit's buttons, rows, menus, layers and toasts and drives them with DOM events, to
 * check what they do together: which layer takes Escape, where the focus goes, and when something
 * closes. Each test runs on a fake clock, so time passes only through `wait`, and on a mocked
 * element size. Every tree needs the `I18nProvider` around it. Tests that change the page midway
 * build it with a local `page` function and pass it to `rerender`, which keeps the components that
 * stay mounted.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { AppModal } from './AppModal';
import { Button } from './Button';
import { ModalLayer } from './ModalLayer';
import { MoreMenu } from './MoreMenu';
import { RefreshButton } from './RefreshButton';
import { SettingsRow } from './SettingsRow';
import { SheetLayer } from './SheetLayer';
import { ToastHost, type ToastRequest } from './ToastHost';

/**
 * The provider is part of the rendered tree here, so a test that calls `rerender` has to add it
 * again itself.
 */
const show = (page: ReactNode) => render(<I18nProvider>{page}</I18nProvider>);
/**
 * An event fired at `window` reaches only the listeners on `window`. One fired at an element also
 * passes the document on its way up.
 */
const pressEscape = (target: Element | Window = window) =>
  fireEvent.keyDown(target, { key: 'Escape' });
/**
 * `act` applies the state updates that the timers cause before the next check reads the page.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));

beforeEach(() => {
  vi.useFakeTimers();
  // The test page has no layout, so every element would count as hidden.
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockReturnValue(
    new DOMRect(0, 0, 10, 10),
  );
});
// The tree is unmounted while the fake clock is still in place, so timers started on it are also
// cleared on it.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('explains a disabled button in its tooltip, unless it has its own explanation', () => {
  show(
    <>
      <Button disabled>plain</Button>
      <Button disabled title="mine">
        titled
      </Button>
      <Button disabled aria-describedby="note">
        described
      </Button>
      <Button>enabled</Button>
    </>,
  );
  const titles = screen.getAllByRole('button').map((button) => button.getAttribute('title'));
  // In the order of the buttons: the default explanation, the button's own title, none because
  // `aria-describedby` already explains it, and none because the button is enabled.
  expect(titles).toEqual([expect.stringContaining('Not available yet'), 'mine', null, null]);
});

it('shows a spinner in the refresh button until all its requests have ended', async () => {
  // Holds the function that ends each request, so that the two can be ended one after the other.
  const requests: (() => void)[] = [];
  show(<RefreshButton onRefresh={() => new Promise<void>((done) => requests.push(done))} />);
  const button = screen.getByRole('button', { name: 'Update' });
  const hasSpinner = () => button.querySelector('.spinner') !== null;
  expect(hasSpinner()).toBe(false);
  fireEvent.click(button);
  fireEvent.click(button);
  // The async form of `act` also waits for the promise callbacks. One of two requests is still
  // running afterwards, so the spinner has to stay.
  await act(async () => requests[0]?.());
  expect(hasSpinner()).toBe(true);
  await act(async () => requests[1]?.());
  expect(hasSpinner()).toBe(false);
});

it('shows the value 0 in a settings row, and a chevron only on a clickable row', () => {
  const { container } = show(
    <>
      <SettingsRow label="a" value={0} />
      <SettingsRow label="b" value="" onClick={() => {}} />
    </>,
  );
  // Only the row with 0 has a value element. A plain truthiness check would treat 0 like the empty
  // text and drop it.
  expect(container.querySelectorAll('.r18-row__value')).toHaveLength(1);
  expect(container.querySelector('.r18-row__value')?.textContent).toBe('0');
  expect(container.querySelectorAll('.r18-row__chevron')).toHaveLength(1);
});

it('shows each toast for its full duration', () => {
  show(<ToastHost />);
  const undo = vi.fn();
  const send = (detail: ToastRequest) =>
    act(() => window.dispatchEvent(new CustomEvent('tolva:r20a-toast', { detail })));
  send({ id: 1, text: 'first' });
  wait(2000);
  send({ id: 2, text: 'second', undo });
  // The second toast is now 5900 ms old, but 7900 ms have passed since the first. A timer left
  // over from the first must not remove the second early.
  wait(5900);
  expect(screen.getByRole('status').textContent).toContain('second');
  // The undo button is the only button on the page, and pressing it also removes the toast.
  fireEvent.click(screen.getByRole('button'));
  expect(undo).toHaveBeenCalledOnce();
  expect(screen.queryByRole('status')).toBeNull();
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
  // Both layers are open from the start, and the modal comes later in the page, so it is the
  // topmost.
  const { rerender } = render(page(true));
  pressEscape();
  expect([closeModal.mock.calls.length, closeSheet.mock.calls.length]).toEqual([1, 0]);

  // Takes only the modal away; the sheet stays mounted and becomes the topmost layer.
  rerender(page(false));
  fireEvent.click(screen.getByRole('button', { name: 'more' }));
  // Sent from the body, as a key press is when nothing has the focus. The menu has to use it up
  // before the sheet sees it.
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
  // A scripted key press does not make the browser cancel a dialog, so this checks only that the
  // sheet itself ignores the key.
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
  // The opener needs the focus before the sheet appears, or there would be nothing to return it
  // to.
  screen.getByText('opener').focus();
  rerender(
    page(
      <SheetLayer label="sheet" onClose={() => {}}>
        <button type="button">first</button>
        <input data-r18-autofocus="" aria-label="marked" />
      </SheetLayer>,
    ),
  );
  // Lets a focus that is set by a timer happen. The marked input then wins over the button that
  // stands before it.
  wait(40);
  expect(document.activeElement).toBe(screen.getByLabelText('marked'));

  // Another dialog replaces the sheet at once. It must not return the focus to the removed sheet.
  rerender(
    page(
      <AppModal title="window" onClose={() => {}}>
        <input aria-label="inner" />
      </AppModal>,
    ),
  );
  // Puts the focus inside the window, so that closing it really has to bring the focus back.
  screen.getByLabelText('inner').focus();
  rerender(page(null));
  expect(document.activeElement).toBe(screen.getByText('opener'));
});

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
  const cancel = (target: Element) => {
    // It bubbles so that the event of the file field reaches the window around it, and it is
    // cancelable so that `defaultPrevented` can tell whether the window refused to close.
    const event = new Event('cancel', { bubbles: true, cancelable: true });
    fireEvent(target, event);
    return event.defaultPrevented;
  };
  // While a provider dialog is inside, the window prevents its own cancelling, which would
  // otherwise close the native dialog.
  expect(cancel(screen.getByRole('dialog'))).toBe(true);
  rerender(page(null));
  // A cancelled file dialog fires the same event as a cancelled dialog.
  cancel(screen.getByLabelText('file'));
  expect(onClose).not.toHaveBeenCalled();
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
  // A click on the backdrop of a native dialog has the dialog element itself as its target, so
  // this stands for a click beside the window.
  fireEvent.click(screen.getByRole('dialog'));
  rerender(page(true));
  // This click comes from inside the window and bubbles up to the dialog, so it must not count as
  // one beside it.
  fireEvent.click(screen.getByText('text'));
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.click(screen.getByRole('dialog'));
  expect(onClose).toHaveBeenCalledOnce();
});

it('runs a menu item after the menu has closed', () => {
  const seen: unknown[] = [];
  show(
    <MoreMenu
      label="more"
      items={[{ label: 'one', onClick: () => seen.push(screen.queryByRole('menu')) }]}
    />,
  );
  // While the menu is closed, its trigger is the only button, so it is found without a name.
  const trigger = screen.getByRole('button');
  fireEvent.click(trigger);
  expect(trigger.getAttribute('aria-expanded')).toBe('true');
  fireEvent.click(screen.getByRole('menuitem'));
  expect(screen.queryByRole('menu')).toBeNull();
  expect(seen).toHaveLength(1);
});
