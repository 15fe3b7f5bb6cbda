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

const wordsIn = (text: string): string[] =>
  normalizeForSearch(text).match(/[\p{L}\p{N}]{3,}/gu) ?? [];
/** Word endings change in many languages, so the last two letters are dropped. */
const getStem = (word: string): string => word.slice(0, Math.max(4, word.length - 2));
const TITLE_WEIGHT = 4;

/** Returns the part that matches a question best. Words that occur in few parts count more. */
function findPart(parts: Part[], question: string): Part | undefined {
  const scores = parts.map(() => 0);
  for (const stem of new Set(wordsIn(question).map(getStem))) {
    const holds = (text: string) => wordsIn(text).some((word) => word.startsWith(stem));
    const weights = parts.map(({ title, text }) =>
      holds(title) ? TITLE_WEIGHT : Number(holds(text)),
    );
    const sum = weights.reduce((total, weight) => total + weight, 0);
    weights.forEach((weight, index) => {
      if (weight > 0) scores[index] = (scores[index] ?? 0) + (weight * weight) / sum;
    });
  }
  const best = Math.max(...scores);
  return best > 0 ? parts[scores.indexOf(best)] : undefined;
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
