import type { Message } from '../../../engine/records/types';
import { redactActivityText } from './maskActivitySecrets';

/**
 * The details of these tools are safe to show to everybody who can read the conversation. Other
 * tools may receive commands, mail or form data.
 */
const TOOLS_WITH_PUBLIC_DETAILS = new Set([
  ...['memory_update', 'memory_read', 'session_search', 'read_chat', 'tidy_chat'],
  ...['trigger', 'remove_automation', 'coordinate_bots', 'propose_team_setup'],
  ...['skill', 'read_file', 'write_file', 'attach_file', 'web_search'],
]);

const MAX_LENGTH = 300;

/**
 * Returns what a step was about, such as the saved fact, or an empty string if its details may be
 * private.
 */
export const stepSubject = (tool: string, detail: string | undefined): string =>
  TOOLS_WITH_PUBLIC_DETAILS.has(tool) ? redactActivityText(detail, MAX_LENGTH) : '';

/**
 * Returns the subject of a step that is stored as a message. The engine names such a message
 * "tool · subject".
 */
export function messageStepSubject({ activity, tool }: Pick<Message, 'activity' | 'tool'>): string {
  const [name = '', ...subject] = (activity?.name ?? '').split(' · ');
  return name === tool?.name ? stepSubject(name, subject.join(' · ')) : '';
}
