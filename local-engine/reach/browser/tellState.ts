/*
 * Turns the state of a browser into the plain objects that a watcher receives: the tabs together
 * with the shown address, the status with the size, and an open dialog or null.
 */
import type { Dialog } from 'playwright-core';
import type { OpenBrowser, Size } from './openBrowser';
import type { Tell } from './tab';

/** Where no page was opened yet. */
export const BLANK = 'about:blank';

export function tellTabs({ tabs, active }: OpenBrowser, tell: Tell): void {
  // A tab still at about:blank goes out without title and url, because spreading `false` adds no
  // keys.
  const list = tabs.map((tab) => ({
    tabId: tab.id,
    ...(tab.url !== BLANK && { title: tab.title, url: tab.url }),
    active: tab === active,
  }));
  tell('tabs', { tabs: list });
  tell('url', { url: active.url });
}

export const describeStatus = (isOpen: boolean, isDrawn: boolean, { width, height }: Size) => ({
  connected: isOpen,
  screencasting: isDrawn,
  viewportWidth: width,
  viewportHeight: height,
});

export const describeDialog = (dialog: Dialog | null | undefined) =>
  dialog
    ? {
        type: dialog.type(),
        // Of a page that is left the browser gives no words.
        message: dialog.message() || '…',
        defaultValue: dialog.defaultValue(),
      }
    : null;
