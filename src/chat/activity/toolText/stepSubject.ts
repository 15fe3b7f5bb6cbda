import type { Message } from '../../../engine/records/types';
import { redactActivityText } from './maskActivitySecrets';

/** What these are about may be read by anybody who reads the conversation; others may be given
 * commands, letters and what belongs into forms. */
const TELLING = new Set([
  ...['memory_update', 'memory_read', 'session_search', 'read_chat', 'tidy_chat'],
  ...['trigger', 'remove_automation', 'coordinate_bots', 'propose_team_setup'],
  ...['skill', 'read_file', 'write_file', 'attach_file', 'web_search'],
]);

const LONGEST = 300;

/** What a step was about, such as the fact that was noted; empty where that says nothing. */
export const stepSubject = (tool: string, detail: string | undefined): string =>
  TELLING.has(tool) ? redactActivityText(detail, LONGEST) : '';

/** The same of a step that the conversation keeps: the engine names it "tool · subject". */
export function subjectOf({ activity, tool }: Pick<Message, 'activity' | 'tool'>): string {
  const [name = '', ...subject] = (activity?.name ?? '').split(' · ');
  return name === tool?.name ? stepSubject(name, subject.join(' · ')) : '';
}
