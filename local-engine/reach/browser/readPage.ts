/*
 * Turns what a tab shows into text. The page's snapshot comes as a tree of nodes; secret fields
 * are overwritten in that same tree, which must be finished before it is written out. A tree that
 * yields no text leads to a second try, reading the page as a PDF.
 */
import type { Page } from 'playwright-core';
import { patient } from '../../base/patience';
import type { Workspace } from '../../context';
import { readPdfPage } from './readPdfPage';
import type { Tab } from './tab';
import { type PageNode, writePage } from './writePage';

/**
 * Also the limit for the questions that sending.ts puts to an element.
 */
export const ANSWERS_WITHIN = patient(10_000);
const HIDDEN = '(hidden)';

const fieldsWithText = (parts: (PageNode | string)[]): PageNode[] =>
  parts.flatMap((part) => {
    if (typeof part === 'string') return [];
    const isField = part.role === 'textbox' && part.ref !== undefined && part.text !== undefined;
    // A field's own children are searched too, so nested fields are found at any depth.
    return [...(isField ? [part] : []), ...fieldsWithText(part.children ?? [])];
  });

/** Takes out what people have typed that nobody else may read. */
async function hideSecrets(page: Page, parts: (PageNode | string)[]): Promise<void> {
  const hide = async (field: PageNode) => {
    // A field that has vanished or does not answer in time counts as secret, so a failure hides
    // its text.
    const isSecret = await page
      .getByRef(field.ref ?? '')
      .evaluate(
        (element) =>
          (element as HTMLInputElement).type === 'password' ||
          /password|one-time-code|cc-/.test(element.getAttribute('autocomplete') ?? '') ||
          /otp|2fa|mfa/i.test((element as HTMLInputElement).name),
        undefined,
        { timeout: ANSWERS_WITHIN },
      )
      .catch(() => true);
    if (isSecret) field.text = HIDDEN;
  };
  await Promise.all(fieldsWithText(parts).map(hide));
}

/** What a page says, with a reference for everything that can be used in it. */
export async function readPage(w: Workspace, { page }: Tab, signal: AbortSignal): Promise<string> {
  const options = { mode: 'ai', timeout: ANSWERS_WITHIN, signal } as const;
  const parts = (await page.ariaSnapshotJSON(options)) as unknown as PageNode[];
  await hideSecrets(page, parts);
  // For a page that is no PDF the reader gives null, which becomes an empty text.
  return writePage(parts) || ((await readPdfPage(w, page, signal)) ?? '');
}
