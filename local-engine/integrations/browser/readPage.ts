import type { Page } from 'playwright-core';
import { letOthersPass } from '../../base/letOthersPass';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { evaluateIsolated, type PageScript } from './evaluateIsolated';
import { fieldRoles, formatNodes, type PageNode } from './formatNodes';
import { readPdfPage } from './readPdfPage';
import { isSecretField } from './secretFields';
import { listElements } from './seenElements';
import type { Tab } from './tab';

export const PAGE_TIMEOUT_MS = scaleTimeout(10_000);
export const HIDDEN = '(hidden)';

const findFilledFields = (parts: (PageNode | string)[]): PageNode[] =>
  parts.flatMap((part) => {
    if (typeof part === 'string') return [];
    const isField = part.ref ? fieldRoles.has(part.role) : part.role === 'textbox';
    return [
      ...(isField && part.text !== undefined ? [part] : []),
      ...findFilledFields(part.children ?? []),
    ];
  });

async function hideSecrets(page: Page, parts: (PageNode | string)[]): Promise<void> {
  const hide = async (field: PageNode) => {
    // A field that cannot be used at the moment has no reference by which it could be checked.
    const isSecret =
      !field.ref ||
      (await isSecretField(page.getByRef(field.ref), PAGE_TIMEOUT_MS).catch(() => true));
    if (isSecret) field.text = HIDDEN;
  };
  await Promise.all(findFilledFields(parts).map(hide));
}

const findEmptyFields = (parts: (PageNode | string)[]): PageNode[] =>
  parts.flatMap((part) => {
    if (typeof part === 'string') return [];
    const isEmpty = part.role === 'textbox' && part.ref && !part.text && !part.children;
    return isEmpty ? [part] : findEmptyFields(part.children ?? []);
  });

/** The tree lacks what an editor holds if that is a single line. */
async function addEditorTexts(page: Page, parts: (PageNode | string)[]): Promise<void> {
  const add = async (field: PageNode) => {
    const read = (element: Element) =>
      // biome-ignore lint/performance/useDomNodeTextContent: `textContent` would join its lines
      (element as HTMLElement).isContentEditable ? (element as HTMLElement).innerText : '';
    const options = { timeout: PAGE_TIMEOUT_MS };
    const text = await evaluateIsolated(page.getByRef(field.ref ?? ''), read, null, options);
    if (text.trim()) field.text = text.trim();
  };
  await Promise.all(findEmptyFields(parts).map((field) => add(field).catch(() => {})));
}

/** A frame that does not react is read as it is. */
const ROLES_TIMEOUT_MS = scaleTimeout(1000);

/** Lets the tree show what the page does not call a control, such as most editors. */
async function addRoles(page: Page): Promise<void> {
  const add = (_: Element, __: null, script: PageScript) => script.addRoles();
  const options = { timeout: ROLES_TIMEOUT_MS };
  const frames = page.frames().map((frame) => frame.locator(':root'));
  await Promise.all(
    frames.map((root) => evaluateIsolated(root, add, null, options).catch(() => {})),
  );
}

/** Reads the accessibility tree of a page. Only models may not read what its secret fields hold. */
export async function readSnapshot(page: Page, signal?: AbortSignal): Promise<PageNode[]> {
  await addRoles(page);
  const options = { mode: 'ai', timeout: PAGE_TIMEOUT_MS, signal } as const;
  return (await page.ariaSnapshotJSON(options)) as unknown as PageNode[];
}

/** Reads the accessibility tree of a page, without what its secret fields hold. */
export async function readPageNodes(page: Page, signal?: AbortSignal): Promise<PageNode[]> {
  const parts = await readSnapshot(page, signal);
  await letOthersPass(20);
  await addEditorTexts(page, parts);
  await hideSecrets(page, parts);
  return parts;
}

/** A page that does not answer in time is read without them. */
const LINKS_TIMEOUT_MS = scaleTimeout(3000);

async function noteLinks(tab: Tab): Promise<void> {
  const list = (_: Element, __: null, script: PageScript) => script.listLinks();
  const options = { timeout: LINKS_TIMEOUT_MS };
  const links = evaluateIsolated(tab.page.locator(':root'), list, null, options);
  await tab.noteLinks(await links.catch(() => []));
}

/** Returns the text of a page, with a reference for every element that can be used. */
export async function readPage(w: Workspace, tab: Tab, signal: AbortSignal): Promise<string> {
  const { documentId } = tab;
  const [parts] = await Promise.all([readPageNodes(tab.page, signal), noteLinks(tab)]);
  tab.setRead(listElements(parts), documentId);
  tab.text = formatNodes(parts);
  return tab.text || ((await readPdfPage(w, tab.page, signal)) ?? '');
}
