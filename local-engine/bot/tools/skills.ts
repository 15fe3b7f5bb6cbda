import { listUsableSkills, type UsableSkill } from '../../homes/skills/skills';
import type { Place } from '../../reach/models/selection';
import { meansOf } from '../turn/means';
import { shorten } from '../turn/shorten';
import { isReadInParts, readForQuestion } from './skillParts';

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

/** What the bot has learned, and what comes with it where it is lent. */
function skillsOf(place: Place): UsableSkill[] {
  const all = meansOf(place).knowledge.flatMap(({ w, botId }) => listUsableSkills(w, botId));
  return all.filter(({ name }, index) => all.findIndex((one) => one.name === name) === index);
}

/** Names what the bot has learned. */
export function tellOfSkills(place: Place): string {
  const skills = skillsOf(place);
  if (skills.length === 0) return '';
  return `Your skills say how the user wants a kind of work done. When one fits, read it with the tool "skill" first and follow it.\n${listWithin(skills, MAX_LIST)}`.trim();
}

/** The skill in full that a message calls with "/name". */
export function tellCalledSkill(place: Place, words: string): string {
  const [, call, question = ''] = /^\/(\S+)(.*)/s.exec(words) ?? [];
  if (!call) return '';
  const called = skillsOf(place).find(({ name }) => callNameOf(name) === callNameOf(call));
  if (!called) return '';
  return `The user calls the skill "${called.name}". Follow it:\n${shorten(readForQuestion(called.text, question), MAX_CALLED)}`;
}

/** The text of one skill, or the names of those that speak of what was asked for. */
export function readSkill(place: Place, name: string, about = ''): string {
  const skills = skillsOf(place);
  const asked = callNameOf(name);
  const named = skills.find((skill) => callNameOf(skill.name) === asked);
  if (named) return readForQuestion(named.text, about);
  const words = asked.split('-').filter((word) => word.length > 2);
  const found = skills.filter((skill) => {
    const line = inLine(skill).toLowerCase();
    return words.some((word) => line.includes(word));
  });
  if (found.length > 0) return found.slice(0, MAX_FOUND).map(inLine).join('\n');
  const long = skills.find(({ text }) => isReadInParts(text));
  return long
    ? `No skill has this name. "${long.name}" says:\n\n${readForQuestion(long.text, `${name} ${about}`)}`
    : 'None of your skills speaks of this.';
}
