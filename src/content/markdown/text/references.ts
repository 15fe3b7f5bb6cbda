import { findDefinitions, parseMarkdown } from '../parse/parseMarkdown';
import { isTooComplex } from '../parse/parserLimits';
import { openingFence } from './fences';
import { outsideCodeSeq59 } from './outsideCode';

/**
 * The marker that replaces a footnote reference in the text: the footnote's number between two
 * private-use characters.
 */
export const footnoteMarker = /\ue057(\d+)\ue058/g;

const footnoteDefinition = /^ {0,3}\[\^([^\]\s]{1,100})\]:[ \t]*/;
const footnoteReference = /\[\^([^\]\s]{1,100})\]/g;
/**
 * A fast check for blocks that may contain a link definition. Only these blocks are parsed to
 * find out.
 */
const mayContainDefinition = /^[ \t>*+\d.)-]*\[(?!\^)/m;

/** Normalizes a label in the same way as the Markdown parser. */
const normalizeLabel = (label: string) =>
  label.trim().replace(/\s+/g, ' ').toLowerCase().toUpperCase().toLowerCase();

/** A top-level block of a message. */
export interface Block {
  text: string;
  /** The definitions of the reference links in this block, as Markdown. */
  definitions: string;
}

type Definitions = [name: string, source: string][];

const maxCachedBlocks = 200;
const definitionCache = new Map<string, Definitions>();

/** Cached, because a streamed message asks for the same blocks again with each change. */
function parseDefinitions(block: string): Definitions {
  const found = definitionCache.get(block);
  if (found) return found;
  if (definitionCache.size >= maxCachedBlocks) definitionCache.clear();
  const definitions = findDefinitions(parseMarkdown(block)).map(
    ({ identifier, url }): Definitions[number] => {
      const address = url.replace(/[<>\\&]/g, '\\$&').replace(/\s/g, '%20');
      return [identifier, `[${identifier}]: <${address}>`];
    },
  );
  definitionCache.set(block, definitions);
  return definitions;
}

function collectDefinitions(blocks: string[]): Map<string, string> {
  const found = blocks
    .filter(
      (block) => block.includes(']:') && mayContainDefinition.test(block) && !isTooComplex(block),
    )
    .flatMap(parseDefinitions);
  // If a label is defined twice, the first definition applies.
  return new Map(found.toReversed());
}

/**
 * Answers list their sources at the end. Until those have arrived, references such as "[text][1]"
 * get an empty URL, so that they appear as plain text.
 */
const createPendingDefinitions = (text: string, definitions: Map<string, string>): string[] =>
  [...new Set(text.match(/\]\[\d{1,3}\]/g))]
    .map((found) => found.slice(2, -1))
    .filter((name) => !definitions.has(name))
    .map((name) => `[${name}]: <>`);

/**
 * Adds only the definitions that the block uses, so that a new definition does not make other
 * blocks render again.
 */
function addDefinitions(
  text: string,
  definitions: Map<string, string>,
  isStreaming: boolean,
): Block {
  const sources: string[] = [];
  if (text.includes('[') && !openingFence.test(text)) {
    const words = definitions.size > 0 ? normalizeLabel(text).replace(/ \]/g, ']') : '';
    for (const [name, source] of definitions) if (words.includes(`${name}]`)) sources.push(source);
    if (isStreaming) sources.push(...createPendingDefinitions(text, definitions));
  }
  return { text, definitions: sources.join('\n') };
}

/**
 * Resolves link definitions and footnotes, which apply to the whole message, so that each block
 * can be parsed independently.
 */
export function resolveReferences(
  texts: string[],
  isStreaming = false,
): { blocks: Block[]; notes: Block[] } {
  const footnotes = new Map<string, string>();
  const contentBlocks = texts.filter((text) => {
    const [start = '', name] = footnoteDefinition.exec(text) ?? [];
    if (!name) return true;
    const words = text.slice(start.length).replace(/\n(?: {4}|\t)/g, '\n');
    footnotes.set(normalizeLabel(name), words);
    return false;
  });

  const numbers = new Map<string, number>();
  const getNumber = (name: string) => {
    if (!numbers.has(name)) numbers.set(name, numbers.size + 1);
    return numbers.get(name);
  };
  const definitions = collectDefinitions(contentBlocks);
  const resolve = (text: string): Block => {
    const numbered =
      footnotes.size > 0 && text.includes('[^')
        ? outsideCodeSeq59(text, (words) =>
            words.replace(footnoteReference, (found, label: string) =>
              footnotes.has(normalizeLabel(label))
                ? `\ue057${getNumber(normalizeLabel(label))}\ue058`
                : found,
            ),
          )
        : text;
    return addDefinitions(numbered, definitions, isStreaming);
  };

  const blocks = contentBlocks.map(resolve);
  // Footnotes without a reference are shown too.
  for (const name of footnotes.keys()) getNumber(name);
  const notes = [...numbers.keys()].map((name) => resolve(footnotes.get(name) ?? ''));
  return { blocks, notes };
}
