/*
 * Checks when the link card opens and closes under mouse, touch and keyboard input. Every test
 * gets a newly rendered link and a fake clock, fires events and moves time forward with wait,
 * which also lets promises and React updates settle. An open card is found as a dialog named after
 * the link's host.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../../i18n/I18nProvider';
import { LinkHoverCard } from './LinkHoverCard';

const wait = (time: number) => act(() => vi.advanceTimersByTimeAsync(time));
const card = () => screen.queryByRole('dialog', { name: 'a.example' });
const touch = { pointerType: 'touch', clientX: 10, clientY: 10 };

// The card loads lazily. Loading it here keeps the tests synchronous.
beforeAll(() => import('./LinkCard'));
beforeEach(() => {
  // Must come before rendering, so that timers the component sets run on the fake clock.
  vi.useFakeTimers();
  render(
    <I18nProvider>
      <LinkHoverCard href="https://www.a.example/guide?page=2" className="x">
        link
      </LinkHoverCard>
    </I18nProvider>,
  );
});
afterEach(() => {
  // Unmounts first, so the component clears its timers while the fake clock is still in place.
  cleanup();
  vi.useRealTimers();
});

it('opens after 300 ms of hovering and stays open while the mouse is on the card', async () => {
  const link = screen.getByRole('link');
  fireEvent.pointerEnter(link, { pointerType: 'mouse' });
  // One millisecond short of the opening delay, so leaving now has to cancel it.
  await wait(299);
  fireEvent.pointerLeave(link, { pointerType: 'mouse' });
  await wait(1000);
  expect(card()).toBeNull();

  fireEvent.pointerEnter(link, { pointerType: 'mouse' });
  await wait(300);
  expect(card()?.textContent).toContain('/guide?page=2');
  fireEvent.pointerLeave(link, { pointerType: 'mouse' });
  // The closing delay is 150 ms. Entering the card at 149 ms cancels it, which gives the mouse
  // time to cross the gap.
  await wait(149);
  fireEvent.pointerEnter(card() as HTMLElement, { pointerType: 'mouse' });
  await wait(1000);
  expect(card()).not.toBeNull();
  fireEvent.pointerLeave(card() as HTMLElement, { pointerType: 'mouse' });
  await wait(150);
  expect(card()).toBeNull();
});

it('opens on a long press without following the link', async () => {
  const link = screen.getByRole('link');
  fireEvent.pointerDown(link, touch);
  await wait(500);
  fireEvent.pointerUp(link, touch);
  expect(card()).not.toBeNull();
  // fireEvent returns false when the default action was prevented. The click that ends the long
  // press is swallowed; the next one follows the link and closes the card.
  expect(fireEvent.click(link)).toBe(false);
  expect(fireEvent.click(link)).toBe(true);
  expect(card()).toBeNull();
});

it("replaces the browser's context menu on a long press", async () => {
  const link = screen.getByRole('link');
  fireEvent.pointerDown(link, touch);
  // Still below the 500 ms of a long press, so it is the context menu event that opens the card.
  await wait(480);
  expect(fireEvent.contextMenu(link)).toBe(false);
  await wait(0);
  expect(card()).not.toBeNull();

  // A mouse press clears the remembered touch, so the browser's own menu appears again.
  fireEvent.pointerDown(link, { pointerType: 'mouse' });
  expect(fireEvent.contextMenu(link)).toBe(true);
});

it('stays closed on a tap and while scrolling', async () => {
  const link = screen.getByRole('link');
  fireEvent.pointerDown(link, touch);
  await wait(100);
  fireEvent.pointerUp(link, touch);
  expect(fireEvent.click(link)).toBe(true);
  fireEvent.pointerDown(link, touch);
  // Moves 11 pixels from the start, just past the tolerance of 10, so the press counts as
  // scrolling.
  fireEvent.pointerMove(link, { ...touch, clientY: 21 });
  await wait(1000);
  expect(card()).toBeNull();
});

it.each([
  ['the Escape key', () => fireEvent.keyDown(document.body, { key: 'Escape' })],
  ['scrolling', () => fireEvent.scroll(document.body)],
  ['a click outside', () => fireEvent.pointerDown(document.body)],
])('closes after %s', async (_name, close) => {
  fireEvent.pointerEnter(screen.getByRole('link'), { pointerType: 'mouse' });
  await wait(300);
  // A press inside the card must leave it open; only the action under test may close it.
  fireEvent.pointerDown(card() as HTMLElement);
  expect(card()).not.toBeNull();
  close();
  expect(card()).toBeNull();
});
