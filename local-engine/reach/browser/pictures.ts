/*
 * Takes a JPEG screenshot of a tab's page, stores it through the workspace's files under the bot's
 * id, and hands back the attachment made from the stored file.
 */
import type { Workspace } from '../../context';
import { addFile, attachmentOf } from '../../homes/files/files';
import type { AttachmentRecord } from '../../wire';
import type { Tab } from './tab';

/** Keeps what a page looks like at this moment. */
export async function takePicture(
  w: Workspace,
  botId: string,
  { page }: Tab,
): Promise<AttachmentRecord> {
  const content = await page.screenshot({ type: 'jpeg', quality: 80, timeout: 15_000 });
  return attachmentOf(await addFile(w, { name: 'screen.jpg', mime: 'image/jpeg', content, botId }));
}
