import { isTooHeavy } from '../parse/limits';
import { findDefinitions, parseMarkdown } from '../parse/parseMarkdown';
import { fenceOpening } from './fences';
import { outsideCodeSeq59 } from './outsideCode';

/** In the place of a reference to a note stands the note's number between two private characters. */
export const noteMarker = /\ue057(\d+)\ue058/g;

const noteDefinition = /^ {0,3}\[\^([^\]\s]{1,100})\]:[ \t]*/;
const noteReference = /\[\^([^\]\s]{1,100})\]/g;
/** Whether a block may define a link: the parser has the last word. */
const mayDefine = /^[ \t>*+\d.)-]*\[(?!\^)/m;

/** As the parser compares the names of links. */
const nameOf = (label: string) =>
  label.trim().replace(/\s+/g, ' ').toLowerCase().toUpperCase().toLowerCase();

/** One top-level block of a message, with what it needs of the others. */
export interface Block {
  text: string;
  /** The addresses of the links that it names, as Markdown. */
  definitions: string;
}

type Definitions = [name: string, source: string][];

const mostKept = 200;
const known = new Map<string, Definitions>();

/** A growing text asks about the same blocks again and again. */
function definitionsIn(block: string): Definitions {
  const found = known.get(block);
  if (found) return found;
  if (known.size >= mostKept) known.clear();
  const definitions = findDefinitions(parseMarkdown(block)).map(
    ({ identifier, url }): Definitions[number] => {
      const address = url.replace(/[<>\\&]/g, '\\$&').replace(/\s/g, '%20');
      return [identifier, `[${identifier}]: <${address}>`];
    },
  );
  known.set(block, definitions);
  return definitions;
}

function collectDefinitions(blocks: string[]): Map<string, string> {
  const found = blocks
    .filter((block) => block.includes(']:') && mayDefine.test(block) && !isTooHeavy(block))
    .flatMap(definitionsIn);
  // The first one counts.
  return new Map(found.toReversed());
}

/** Answers give their sources at the end; until then "[the words][1]" are words without an address. */
const expectedIn = (text: string, definitions: Map<string, string>): string[] =>
  [...new Set(text.match(/\]\[\d{1,3}\]/g))]
    .map((found) => found.slice(2, -1))
    .filter((name) => !definitions.has(name))
    .map((name) => `[${name}]: <>`);

/** Of all definitions those that a block uses, so that a new one draws no other block again. */
function withDefinitions(
  text: string,
  definitions: Map<string, string>,
  isStreaming: boolean,
): Block {
  const sources: string[] = [];
  if (text.includes('[') && !fenceOpening.test(text)) {
    const words = definitions.size > 0 ? nameOf(text).replace(/ \]/g, ']') : '';
    for (const [name, source] of definitions) if (words.includes(`${name}]`)) sources.push(source);
    if (isStreaming) sources.push(...expectedIn(text, definitions));
  }
  return { text, definitions: sources.join('\n') };
}

/** Definitions of links and notes reach across blocks: gives each block those that it uses. */
export function resolveReferences(
  texts: string[],
  isStreaming = false,
): { blocks: Block[]; notes: Block[] } {
  const definedNotes = new Map<string, string>();
  const running = texts.filter((text) => {
    const [start = '', name] = noteDefinition.exec(text) ?? [];
    if (!name) return true;
    const words = text.slice(start.length).replace(/\n(?: {4}|\t)/g, '\n');
    definedNotes.set(nameOf(name), words);
    return false;
  });

  const numbers = new Map<string, number>();
  const numberOf = (name: string) => {
    if (!numbers.has(name)) numbers.set(name, numbers.size + 1);
    return numbers.get(name);
  };
  const definitions = collectDefinitions(running);
  const resolve = (text: string): Block => {
    const numbered =
      definedNotes.size > 0 && text.includes('[^')
        ? outsideCodeSeq59(text, (words) =>
            words.replace(noteReference, (found, label: string) =>
              definedNotes.has(nameOf(label)) ? `\ue057${numberOf(nameOf(label))}\ue058` : found,
            ),
          )
        : text;
    return withDefinitions(numbered, definitions, isStreaming);
  };

  const blocks = running.map(resolve);
  // Notes that nothing refers to still belong to the answer.
  for (const name of definedNotes.keys()) numberOf(name);
  const notes = [...numbers.keys()].map((name) => resolve(definedNotes.get(name) ?? ''));
  return { blocks, notes };
}
