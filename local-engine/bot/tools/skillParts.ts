import { foldText } from '../../../src/i18n/holdsText';
import { readHead, withoutHead } from '../../homes/skills/skillText';

interface Part {
  title: string;
  text: string;
}

/** What stands before the first heading, and the parts below each. */
function cutIntoParts(text: string): { start: string; parts: Part[] } {
  const [start = '', ...parts] = withoutHead(text).split(/^(?=## )/m);
  const read = (part: string) => ({ title: part.split('\n', 1)[0]?.slice(3) ?? '', text: part });
  return { start, parts: parts.map(read) };
}

const wordsIn = (text: string): string[] => foldText(text).match(/[\p{L}\p{N}]{3,}/gu) ?? [];
/** Languages bend the ends of words. */
const stemOf = (word: string): string => word.slice(0, Math.max(4, word.length - 2));
const IN_TITLE = 4;

/** The part that a question in ordinary words is about. A word that few parts hold says most. */
function findPart(parts: Part[], question: string): Part | undefined {
  const scores = parts.map(() => 0);
  for (const stem of new Set(wordsIn(question).map(stemOf))) {
    const holds = (text: string) => wordsIn(text).some((word) => word.startsWith(stem));
    const weights = parts.map(({ title, text }) => (holds(title) ? IN_TITLE : Number(holds(text))));
    const sum = weights.reduce((total, weight) => total + weight, 0);
    weights.forEach((weight, index) => {
      if (weight > 0) scores[index] = (scores[index] ?? 0) + (weight * weight) / sum;
    });
  }
  const best = Math.max(...scores);
  return best > 0 ? parts[scores.indexOf(best)] : undefined;
}

export const isReadInParts = (text: string): boolean => readHead(text, 'read') === 'in parts';

/** The part of a long skill that a question is about, for models with small windows; without one,
 * which parts there are. Any other skill is a whole. */
export function readForQuestion(text: string, question: string): string {
  if (!isReadInParts(text)) return text;
  const { start, parts } = cutIntoParts(text);
  const found = findPart(parts, question);
  const others = parts.filter((part) => part !== found).map(({ title }) => `- ${title}`);
  const note = `${found ? 'Other' : 'The'} parts, which "skill" reads when "about" names them:`;
  return [start.trim(), found?.text.trim(), `${note}\n${others.join('\n')}`]
    .filter(Boolean)
    .join('\n\n');
}
