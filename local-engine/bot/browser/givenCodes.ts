import { findsSomebody } from '../../integrations/browser/codes';
import type { Turn } from '../turn/turn';
import { getBrowser } from './browserSteps';
import { readResults, readTasks, readTypedTexts } from './givenTexts';

/** What a bot can put between the letters of a code, or leave out. */
const SIGNS = '[^\\p{L}\\p{N}]{0,3}';
/** The longest codes are those of bank accounts. */
const MAX_LENGTH = 34;

/** Returns a pattern for a value in all spellings, but not as an amount of money. */
function matchSpellings(value: string): RegExp | null {
  const letters = value.match(/[\p{L}\p{N}]/gu) ?? [];
  if (letters.length < 5 || letters.length > MAX_LENGTH) return null;
  return new RegExp(`(?<![\\p{L}\\p{N}])${letters.join(SIGNS)}(?![\\p{L}\\p{N}]| ?\\p{Sc})`, 'giu');
}

/** Whether a text has something as a code. What also stands there in small letters is a word. */
function hasCode(text: string, spellings: RegExp): boolean {
  const found = text.match(spellings) ?? [];
  const isWord = found.some((one) => !/\d/.test(one) && one !== one.toUpperCase());
  return !isWord && found.some(findsSomebody);
}

/**
 * Whether one of these values is a code that the bot was given, such as the one of a booking. The bot can
 * write it in another way, since most sites ignore blanks, signs and capitals.
 */
export async function hasGivenCode(turn: Turn, values: string[]): Promise<boolean> {
  const patterns = values.flatMap((value) => matchSpellings(value) ?? []);
  if (patterns.length === 0) return false;
  const texts = [...readTypedTexts(turn), ...readTasks(turn), ...readResults(turn, false)];
  for (const text of texts) {
    if (!patterns.some((one) => hasCode(text, one))) continue;
    const [, page] = /^<page [^>]*address="([^"]+)"/m.exec(text) ?? [];
    // What a page shows everybody is no code of the user.
    if (!page || (await getBrowser(turn).knownSites.has(page))) return true;
  }
  return false;
}
