import type { Workspace } from '../../context';
import { askHelperModel } from '../../integrations/models/helperModel';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { readBranch } from '../../workspaces/threads/threadContext';
import { shorten } from './shorten';

const MAX_MESSAGES = 6;
const MAX_LENGTH = 300;

/**
 * Lets the helper model, a small and fast one, suggest the user's next message. Returns an empty
 * string if there is no such model.
 */
export async function suggestReply(w: Workspace, threadId: string): Promise<string> {
  const messages = readBranch(w, threadId)
    .filter(({ kind, text }) => kind === 'text' && text.trim())
    .slice(-MAX_MESSAGES)
    .map(({ role, text }) => `${role}: ${shorten(withoutAttachmentTags(text), 1500)}`);
  if (messages.length === 0) return '';
  const reply = await askHelperModel(w, {
    prompt: `Here is the end of a conversation between a user and a bot. Write the one short message that the user most likely wants to send next, in their language and their voice. Write nothing else.\n\n${messages.join('\n\n')}`,
    timeoutMs: 8000,
  });
  return reply.length > MAX_LENGTH ? '' : reply.replace(/^user:\s*|^"(.*)"$/gis, '$1');
}
