import { normalizeForSearch } from '../../../src/i18n/includesText';
import { readFrontMatter, withoutFrontMatter } from '../../workspaces/skills/skillText';

interface Part {
  title: string;
  text: string;
}

/** Splits a skill at its second-level headings. */
function splitSkill(text: string): { start: string; parts: Part[] } {
  const [start = '', ...parts] = withoutFrontMatter(text).split(/^(?=## )/m);
  const read = (part: string) => ({ title: part.split('\n', 1)[0]?.slice(3) ?? '', text: part });
  return { start, parts: parts.map(read) };
}

/** Longer words are split, because all beginnings of a word are looked up. */
const wordsIn = (text: string): string[] =>
  normalizeForSearch(text).match(/[\p{L}\p{N}]{3,60}/gu) ?? [];
/** Word endings change in many languages, so the last two letters are dropped. */
const getStem = (word: string): string => word.slice(0, Math.max(4, word.length - 2));
const TITLE_WEIGHT = 4;

/**
 * Returns for each stem the parts with a word that begins with it. A part whose title has such a
 * word counts more.
 */
function findStems(parts: Part[], stems: Set<string>): Map<string, Map<Part, number>> {
  const found = new Map<string, Map<Part, number>>();
  for (const part of parts) {
    for (const [text, weight] of [[part.text, 1] as const, [part.title, TITLE_WEIGHT] as const]) {
      for (const word of new Set(wordsIn(text))) {
        for (let length = 3; length <= word.length; length++) {
          const stem = word.slice(0, length);
          if (stems.has(stem)) found.set(stem, (found.get(stem) ?? new Map()).set(part, weight));
        }
      }
    }
  }
  return found;
}

/** Returns the part that matches a question best. Words that occur in few parts count more. */
function findPart(parts: Part[], question: string): Part | undefined {
  const scores = new Map<Part, number>();
  for (const weights of findStems(parts, new Set(wordsIn(question).map(getStem))).values()) {
    const sum = [...weights.values()].reduce((total, weight) => total + weight, 0);
    for (const [part, weight] of weights) {
      scores.set(part, (scores.get(part) ?? 0) + (weight * weight) / sum);
    }
  }
  const best = [...scores.values()].reduce((one, other) => Math.max(one, other), 0);
  return parts.find((part) => scores.get(part) === best);
}

export const hasParts = (text: string): boolean => readFrontMatter(text, 'read') === 'in parts';

/**
 * Returns the part of a long skill that answers the question, and the titles of the other parts.
 * This saves space in small context windows. Skills without parts are returned whole.
 */
export function readSkillPart(text: string, question: string): string {
  if (!hasParts(text)) return text;
  const { start, parts } = splitSkill(text);
  const found = findPart(parts, question);
  const others = parts.filter((part) => part !== found).map(({ title }) => `- ${title}`);
  const note = `${found ? 'Other' : 'The'} parts, which "skill" reads when "about" names them:`;
  return [start.trim(), found?.text.trim(), `${note}\n${others.join('\n')}`]
    .filter(Boolean)
    .join('\n\n');
}
