import { once } from 'node:events';
import type { Dialog } from 'playwright-core';
import { anySignal } from '../../base/anySignal';
import type { Tab } from '../../integrations/browser/tab';

/** What has happened so far in a step that may be interrupted. */
export interface Progress {
  /** The action as the user reads it. */
  text?: string;
  /** Whether it has reached the page, so that it must not be repeated. */
  isDone?: boolean;
  /** Whether the page must stay open if a text would be lost with it. */
  keepsPage?: boolean;
  /** Whether the user has agreed to have it done once. */
  isOnce?: boolean;
}

/** Whether a page asks if it may be left, because of a text that is not saved. */
export const isLeaveQuestion = (dialog: Dialog): boolean => dialog.type() === 'beforeunload';

export const IS_UNSAVED = 'The page stays open, because it holds a text that is not saved.';

const isQuestion = (dialog: Dialog): boolean => /^(confirm|prompt)$/.test(dialog.type());

/**
 * Runs an action on the page. It ends early if the page opens a confirm or prompt dialog, so that
 * nothing is pressed once that has an answer. Alerts are accepted, and their texts are returned.
 */
export async function runOnPage(
  page: Tab['page'],
  work: (signal: AbortSignal) => Promise<unknown>,
  { signal, progress }: { signal: AbortSignal; progress: Progress },
): Promise<string[]> {
  const messages: string[] = [];
  const question = new AbortController();
  const isAsked = once(question.signal, 'abort');
  const handleDialog = (dialog: Dialog) => {
    if (isQuestion(dialog)) return question.abort();
    // A press can send the text. Else it would be lost, and a person may have written it.
    if (isLeaveQuestion(dialog) && (!progress.isDone || progress.keepsPage)) {
      messages.push(IS_UNSAVED);
      return void dialog.dismiss().catch(() => {});
    }
    if (dialog.type() === 'alert') messages.push(`The page says: “${dialog.message()}”`);
    void dialog.accept().catch(() => {});
  };
  page.on('dialog', handleDialog);
  try {
    await Promise.race([work(anySignal(signal, question.signal)), isAsked]);
  } finally {
    page.off('dialog', handleDialog);
  }
  return messages;
}
