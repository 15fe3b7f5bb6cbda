import type { Workspace } from '../../context';
import { withoutTags } from '../../homes/threads/attachments';
import { readBranch } from '../../homes/threads/history';
import { askHelper } from '../../reach/models/helper';
import { shorten } from './shorten';

const LAST = 6;
const LONGEST = 300;

/** What the user may want to write next, as the helper sees it; nothing without one. */
export async function suggestReply(w: Workspace, threadId: string): Promise<string> {
  const said = readBranch(w, threadId)
    .filter(({ kind, text }) => kind === 'text' && text.trim())
    .slice(-LAST)
    .map(({ role, text }) => `${role}: ${shorten(withoutTags(text), 1500)}`);
  if (said.length === 0) return '';
  const reply = await askHelper(w, {
    prompt: `Here is the end of a conversation between a user and a bot. Write the one short message that the user most likely wants to send next, in their language and their voice. Write nothing else.\n\n${said.join('\n\n')}`,
    within: 8000,
  });
  return reply.length > LONGEST ? '' : reply.replace(/^user:\s*|^"(.*)"$/gis, '$1');
}
