import type { Workspace } from '../../context';
import type { AttachmentRecord } from '../../wire';
import { addFile, toAttachment } from '../../workspaces/files/files';
import { createVaultMask } from '../../workspaces/vault/secrets';
import type { PageNode } from './formatNodes';
import { HIDDEN, readPageNodes } from './readPage';
import type { Tab } from './tab';

/** Returns the references of the elements that show a secret. */
function findSecretRefs(
  parts: (PageNode | string)[],
  isSecret: (text: string) => boolean,
  parentRef = '',
): string[] {
  return parts.flatMap((part) => {
    if (typeof part === 'string') return isSecret(part) ? [parentRef] : [];
    const { ref = parentRef, name = '', text = '', placeholder = '', children = [] } = part;
    const isShown = [name, text, placeholder].some(isSecret);
    return [...(isShown ? [ref] : []), ...findSecretRefs(children, isSecret, ref)];
  });
}

interface ScreenshotOptions {
  timeout: number;
  /** A part of the page that its window may not show whole. */
  clip?: { x: number; y: number; width: number; height: number };
}

/** Takes a picture of a page. It covers all secrets. */
export async function takeScreenshot(
  w: Workspace,
  { page }: Tab,
  { timeout, clip }: ScreenshotOptions,
): Promise<Buffer> {
  const hide = createVaultMask(w);
  const isSecret = (text: string) => text === HIDDEN || hide(text) !== text;
  const refs = new Set(findSecretRefs(await readPageNodes(page), isSecret));
  return page.screenshot({
    type: 'jpeg',
    quality: 80,
    timeout,
    mask: [...refs].map((ref) => (ref ? page.getByRef(ref) : page.locator(':root'))),
    maskColor: '#888888',
    ...(clip && { clip, fullPage: true }),
  });
}

/** Stores a picture of a page for the user and for models. */
export async function saveScreenshot(
  w: Workspace,
  botId: string,
  tab: Tab,
): Promise<AttachmentRecord> {
  const content = await takeScreenshot(w, tab, { timeout: 15_000 });
  return toAttachment(await addFile(w, { name: 'screen.jpg', mime: 'image/jpeg', content, botId }));
}
