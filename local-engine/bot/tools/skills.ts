import type { BotThread } from '../../integrations/models/modelSelection';
import { createLentMask } from '../../sharing/lentTexts';
import { listUsableSkills, type UsableSkill } from '../../workspaces/skills/skills';
import { formatNote, wrapInTag } from '../turn/notes';
import { shorten } from '../turn/shorten';
import { getTurnResources } from '../turn/turnResources';
import { hasParts, readSkillPart } from './skillParts';

/** In characters. Skills beyond this limit are found with the `skill` tool. */
const MAX_LIST_LENGTH = 6000;
/**
 * In characters. The rest of a skill that the user calls with a command is read with the `skill`
 * tool.
 */
const MAX_CALLED_LENGTH = 24_000;
const MAX_RESULTS = 20;

/** Returns the name for the "/name" command: lower case, with hyphens instead of spaces. */
const getCommandName = (name: string): string =>
  name.trim().replace(/^\//, '').replace(/\s+/g, '-').toLowerCase();

const formatSkill = ({ name, description }: UsableSkill) =>
  `- ${name}${description && `: ${description}`}`;

function formatSkillList(skills: UsableSkill[], maxLength: number): string {
  let [list, shown] = ['', 0];
  for (const skill of skills) {
    const line = `${formatSkill(skill)}\n`;
    if (list.length + line.length > maxLength) break;
    list += line;
    shown += 1;
  }
  const rest = skills.length - shown;
  return rest > 0 ? `${list}- and ${rest} more: call "skill" with a word to find them` : list;
}

/**
 * Lists the skills of a bot, with those that its lender shares. The bot's own skill wins if two
 * have the same name.
 */
function listSkills(scope: BotThread): UsableSkill[] {
  const all = getTurnResources(scope).knowledge.flatMap(({ w, botId }) => {
    const skills = listUsableSkills(w, botId);
    return w === scope.w || skills.length === 0 ? skills : createLentMask(w, 'bot')(skills);
  });
  const names = new Set<string>();
  return all.filter(({ name }) => !names.has(name) && names.add(name));
}

/** Formats the list of skills for the system prompt. */
export function formatSkills(scope: BotThread): string {
  const skills = listSkills(scope);
  if (skills.length === 0) return '';
  return `Your skills say how the user wants a kind of work done. When one fits, read it with the tool "skill" first and follow it.\n${formatSkillList(skills, MAX_LIST_LENGTH)}`.trim();
}

/** Returns a note with the text of the skill that a message calls with "/name". */
export function formatCalledSkill(scope: BotThread, message: string): string {
  const [, call, question = ''] = /^\/(\S+)(.*)/s.exec(message) ?? [];
  if (!call) return '';
  const called = listSkills(scope).find(
    ({ name }) => getCommandName(name) === getCommandName(call),
  );
  if (!called) return '';
  const text = shorten(readSkillPart(called.text, question), MAX_CALLED_LENGTH);
  return formatNote(
    `The user calls the skill "${called.name}". Follow it:`,
    wrapInTag('skill', text),
  );
}

/** Returns the text of a skill. If no skill has this name, returns those that match its words. */
export function readSkill(scope: BotThread, name: string, about = ''): string {
  const skills = listSkills(scope);
  const command = getCommandName(name);
  const named = skills.find((skill) => getCommandName(skill.name) === command);
  if (named) return readSkillPart(named.text, about);
  const words = command.split('-').filter((word) => word.length > 2);
  const found = skills.filter((skill) => {
    const line = formatSkill(skill).toLowerCase();
    return words.some((word) => line.includes(word));
  });
  if (found.length > 0) return found.slice(0, MAX_RESULTS).map(formatSkill).join('\n');
  const longSkill = skills.find(({ text }) => hasParts(text));
  return longSkill
    ? `No skill has this name. "${longSkill.name}" says:\n\n${readSkillPart(longSkill.text, `${name} ${about}`)}`
    : 'None of your skills mentions this.';
}
