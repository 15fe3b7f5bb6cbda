import type { Workspace } from '../../context';
import { listUsableSkills, type UsableSkill } from '../../homes/skills/skills';
import { withoutTags } from '../../homes/threads/attachments';
import { findMessage } from '../../homes/threads/messages';
import { findThread } from '../../homes/threads/threads';
import { shorten } from '../turn/history';
import type { Turn } from '../turn/turn';

/** How much of the model's window the list may take, in characters; the tool finds the others. */
const MAX_LIST = 6000;
/** How much of a skill that the user calls is told without being asked for. */
const MAX_CALLED = 24_000;
const MAX_FOUND = 20;

/** In a message a skill is called by its name with hyphens in the place of blanks. */
const callNameOf = (name: string): string =>
  name.trim().replace(/^\//, '').replace(/\s+/g, '-').toLowerCase();

const inLine = ({ name, description }: UsableSkill) =>
  `- ${name}${description && `: ${description}`}`;

/** The last thing that the user said in the conversation that is shown. */
function lastWords(w: Workspace, threadId: string): string {
  let id = findThread(w, threadId).leafId;
  while (id !== null) {
    const { role, text, parentId } = findMessage(w, threadId, id);
    if (role === 'user') return withoutTags(text);
    id = parentId;
  }
  return '';
}

function listWithin(skills: UsableSkill[], room: number): string {
  let [list, shown] = ['', 0];
  for (const skill of skills) {
    const line = `${inLine(skill)}\n`;
    if (list.length + line.length > room) break;
    list += line;
    shown += 1;
  }
  const rest = skills.length - shown;
  return rest > 0 ? `${list}- and ${rest} more: call "skill" with a word to find them` : list;
}

/** Names what the bot has learned, and tells in full what the user calls with "/name". */
export function tellOfSkills({ w, botId, threadId }: Turn): string {
  const skills = listUsableSkills(w, botId);
  if (skills.length === 0) return '';
  const [, call] = /^\/(\S+)/.exec(lastWords(w, threadId)) ?? [];
  const called = call && skills.find(({ name }) => callNameOf(name) === callNameOf(call));
  return [
    `Your skills say how the user wants a kind of work done. When one fits, read it with the tool "skill" first and follow it.\n${listWithin(skills, MAX_LIST)}`.trim(),
    called &&
      `The user calls the skill "${called.name}". Follow it:\n${shorten(called.text, MAX_CALLED)}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** The text of one skill, or the names of those that speak of what was asked for. */
export function readSkill(w: Workspace, botId: string, name: string): string {
  const skills = listUsableSkills(w, botId);
  const asked = callNameOf(name);
  const named = skills.find((skill) => callNameOf(skill.name) === asked);
  if (named) return named.text;
  const words = asked.split('-').filter((word) => word.length > 2);
  const found = skills.filter((skill) => {
    const line = inLine(skill).toLowerCase();
    return words.some((word) => line.includes(word));
  });
  return found.slice(0, MAX_FOUND).map(inLine).join('\n') || 'None of your skills speaks of this.';
}
