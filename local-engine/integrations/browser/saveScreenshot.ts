import type { Workspace } from '../../context';
import type { AttachmentRecord } from '../../wire';
import { addFile, toAttachment } from '../../workspaces/files/files';
import type { Tab } from './tab';

export async function saveScreenshot(
  w: Workspace,
  botId: string,
  { page }: Tab,
): Promise<AttachmentRecord> {
  const content = await page.screenshot({ type: 'jpeg', quality: 80, timeout: 15_000 });
  return toAttachment(await addFile(w, { name: 'screen.jpg', mime: 'image/jpeg', content, botId }));
}
