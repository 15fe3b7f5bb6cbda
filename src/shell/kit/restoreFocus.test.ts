// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { restoreFocus } from './restoreFocus';

// jsdom does no layout and reports a size of 0 by 0, which restoreFocus treats as invisible. The
// mock makes elements 10 by 10 pixels, except that the class flat sets the width to 0.
beforeEach(() => {
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (
    this: HTMLElement,
  ) {
    return new DOMRect(0, 0, this.classList.contains('flat') ? 0 : 10, 10);
  });
});

const opener = '<button id="opener"></button>';
const menu = '<button id="menu" class="chat-mobile-menu566"></button>';
const flatMenu = '<button id="menu" class="chat-mobile-menu566 flat"></button>';
const settings = '<button id="settings" class="sidebar-settings"></button>';
const composer = '<textarea id="tolva-composer"></textarea>';

// A hidden or inert opener still measures 10 by 10 here, so those cases depend on the check of its
// ancestors. The settings case has the composer first on the page, so the order of the selectors
// decides, not the document order.
it.each([
  ['the opener', opener + menu, 'opener'],
  ['the phone menu when the opener is hidden', `<div hidden>${opener}</div>${menu}`, 'menu'],
  ['the phone menu when the opener is inert', `<div inert>${opener}</div>${menu}`, 'menu'],
  [
    'the settings button when the phone menu has no size',
    composer + settings + flatMenu,
    'settings',
  ],
  ['the composer when there is no visible button', composer + flatMenu, 'tolva-composer'],
  ['nothing when nothing is visible', flatMenu, ''],
])('returns the focus to %s', (_, page, expected) => {
  document.body.innerHTML = page;
  restoreFocus(document.querySelector('#opener'));
  expect(document.activeElement?.id).toBe(expected);
});

it('never returns the focus to a removed element or to the page itself', () => {
  document.body.innerHTML = composer;
  for (const gone of [document.createElement('button'), document.body, null]) {
    // Otherwise the composer would keep the focus from the round before, and the check would pass
    // even if restoreFocus did nothing.
    (document.activeElement as HTMLElement).blur();
    restoreFocus(gone);
    expect(document.activeElement?.id).toBe('tolva-composer');
  }
});
