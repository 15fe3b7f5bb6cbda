import type { Dialog } from 'playwright-core';
import { formatLine, type TextLine } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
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

const LEAVE_QUESTION: TextLine = {
  text: 'This page is being left, and text typed there may be lost. Leave it?',
};

/** Chrome gives no text for the question of a page that is about to be left. */
export const getDialogText = (dialog: Dialog): TextLine =>
  dialog.type() === 'beforeunload' ? LEAVE_QUESTION : dialog.message();

export const describeDialog = (w: Workspace, dialog: Dialog | null | undefined) =>
  dialog
    ? {
        type: dialog.type(),
        message: formatLine(w, getDialogText(dialog)) || '…',
        defaultValue: dialog.defaultValue(),
      }
    : null;
