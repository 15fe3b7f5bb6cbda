import { outsideCodeSeq59 } from './outsideCode';

/** In the place of a reference to a note stands the note's number between two private characters. */
export const noteMarker = /\ue057(\d+)\ue058/g;

const linkDefinition = /^ {0,3}\[(?!\^)([^[\]\n]{1,200})\]:[ \t]*<?([^\s<>]+)>?.*$/gm;
const noteDefinition = /^ {0,3}\[\^([^\]\s]{1,100})\]:[ \t]*/;
const noteReference = /\[\^([^\]\s]{1,100})\]/g;
const linkReference =
  /\[((?:[^[\]\n]|\[[^[\]\n]{0,200}\](?:\([^()\n]{0,200}\))?){1,300})\](?:\[([^[\]\n]{0,200})\])?(?![[(:])/g;

const nameOf = (label: string) => label.trim().replace(/\s+/g, ' ').toLowerCase();

/**
 * Definitions of links and notes reach across blocks. Writing them into the blocks that use them
 * lets each block be read and kept on its own.
 */
export function resolveReferences(blocks: string[]): { blocks: string[]; notes: string[] } {
  if (!blocks.some((block) => /^ {0,3}\[[^\]\n]+\]:/.test(block))) return { blocks, notes: [] };

  const addresses = new Map<string, string>();
  const definedNotes = new Map<string, string>();
  const running: string[] = [];
  for (const block of blocks) {
    const note = noteDefinition.exec(block);
    if (note?.[1]) {
      definedNotes.set(
        nameOf(note[1]),
        block.slice(note[0].length).replace(/\n(?: {4}|\t)/g, '\n'),
      );
      continue;
    }
    running.push(block);
    if (!/^ {0,3}\[/.test(block)) continue;
    for (const [, label = '', address = ''] of block.matchAll(linkDefinition)) {
      const name = nameOf(label);
      if (!addresses.has(name)) addresses.set(name, address);
    }
  }

  const numbers = new Map<string, number>();
  const numberOf = (name: string) => {
    if (!numbers.has(name)) numbers.set(name, numbers.size + 1);
    return numbers.get(name);
  };
  const resolve = (block: string) =>
    block.includes('[')
      ? outsideCodeSeq59(block, (text) =>
          text
            .replace(noteReference, (found, label: string) =>
              definedNotes.has(nameOf(label)) ? `\ue057${numberOf(nameOf(label))}\ue058` : found,
            )
            .replace(linkReference, (found, label: string, name?: string) => {
              const address = addresses.get(nameOf(name || label));
              return address ? `[${label}](<${address}>)` : found;
            }),
        )
      : block;

  const resolved = running.map(resolve);
  // Notes that nothing refers to still belong to the answer.
  for (const name of definedNotes.keys()) numberOf(name);
  const notes = [...numbers.keys()].map((name) => resolve(definedNotes.get(name) ?? ''));
  return { blocks: resolved, notes };
}
