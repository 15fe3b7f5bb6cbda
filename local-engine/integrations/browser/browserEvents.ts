import type { Dialog } from 'playwright-core';
import type { OpenBrowser, ViewportSize } from './openBrowser';
import type { EmitEvent } from './tab';

export const BLANK_PAGE = 'about:blank';

export function emitTabs({ tabs, active }: OpenBrowser, emit: EmitEvent): void {
  const list = tabs.map((tab) => ({
    tabId: tab.id,
    ...(tab.url !== BLANK_PAGE && { title: tab.title, url: tab.url }),
    active: tab === active,
  }));
  emit('tabs', { tabs: list });
  emit('url', { url: active.url });
}

export const describeStatus = (
  isOpen: boolean,
  isScreencasting: boolean,
  { width, height }: ViewportSize,
) => ({
  connected: isOpen,
  screencasting: isScreencasting,
  viewportWidth: width,
  viewportHeight: height,
});

export const describeDialog = (dialog: Dialog | null | undefined) =>
  dialog
    ? {
        type: dialog.type(),
        // Chrome gives an empty message for `beforeunload` dialogs.
        message: dialog.message() || '…',
        defaultValue: dialog.defaultValue(),
      }
    : null;
