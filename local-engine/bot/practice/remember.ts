/*
 * Recognises messages about the bot's memory and answers them with a script. rememberScript tries
 * the question about what is known, then facts for everyone, then personal wishes, and the first
 * match wins. Facts for everyone go through askFor as a proposal, while wishes go to `change`,
 * which updates the notes in a visible step.
 */
import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { phrase } from '../../base/words/language';
import { findNote } from '../../homes/memory/memory';
import { withoutTags } from '../../homes/threads/attachments';
import { askFor } from '../asking/permission';
import { proposeFact } from '../tools/memoryTools';
import type { Answer, Script, Turn } from '../turn/turn';
import { isNoted, type MemoryWish, updateMemory } from './updateMemory';
import { withTool } from './withTool';

/**
 * The first group is lazy, so the text splits at the first “is”, colon or dash: “Remember for all:
 * Plot 7 is the sunny one” gives “Plot 7” and “the sunny one”.
 */
const forAll = [
  /^(?:please )?remember for (?:all|everyone)[:,]?\s+(.+?)(?:\s+is\s+|\s*[:–—]\s*)(.+)$/is,
  /^(?:пожалуйста, )?запомни(?:те)? для всех[:,]?\s+(.+?)(?:,?\s+это\s+|\s*[:–—]\s*)(.+)$/is,
];

/** What the user says, and the button beside a fact that the bot remembers. */
const wishes: [pattern: RegExp, read: (first: string, second: string) => MemoryWish][] = [
  [
    /^please update this in your memory: "(.+)" →\s*(.+)$/is,
    (replaces, fact) => ({ replaces, fact }),
  ],
  [/^измени в своей памяти: «(.+)» →\s*(.+)$/is, (replaces, fact) => ({ replaces, fact })],
  [/^please forget this from your memory: "(.+)"/is, (replaces) => ({ replaces, fact: '' })],
  [/^пожалуйста, забудь из своей памяти: «(.+)»/is, (replaces) => ({ replaces, fact: '' })],
  [/^(?:please )?remember(?: that|:)?\s+(.+)$/is, (fact) => ({ fact })],
  [/^(?:пожалуйста, )?запомни(?:те)?(?:,? что|:)?\s+(.+)$/is, (fact) => ({ fact })],
];

/** With its meaning. */
const LONGEST_TERM = 2000;

/**
 * Anchored at both ends, so “What do you know about tea?” does not count.
 */
const asksWhatIsKnown =
  /^(?:what do you (?:remember|know)(?: about me)?|что ты (?:помнишь|знаешь)(?: обо мне)?)\s*\??$/i;

const tellNotes: Script = async ({ w, botId }) => {
  const notes = findNote(w, botId, MAIN_NOTE)?.text.trim();
  if (!notes) return { text: phrase(w, 'My notes are still empty.') };
  return { text: phrase(w, 'This stands in my notes:\n\n{notes}', { notes }) };
};

/**
 * An empty fact together with `replaces` means that the line was to be forgotten.
 */
function whatCameOfIt({ replaces, fact }: MemoryWish): string {
  if (replaces) return fact ? 'I have corrected that in my notes.' : 'That is gone from my notes.';
  return 'I have noted that. **Turn changes** below shows it, and from there you open my memory to change it.';
}

async function change(turn: Turn, wish: MemoryWish): Promise<Answer> {
  // Only for plain additions: a correction must go on even if the new fact is noted already, or
  // the old line would stay.
  if (!wish.replaces && isNoted(turn, wish.fact)) {
    return { text: phrase(turn.w, 'I know that already: it stands in my notes.') };
  }
  const step = { name: 'memory_update', detail: wish.fact || (wish.replaces ?? '') };
  try {
    await turn.steps.run({ ...step, work: () => updateMemory(turn, wish) });
    return { text: phrase(turn.w, whatCameOfIt(wish)) };
  } catch {
    // A stopped turn also ends up here. It must throw on, or the user would read that a line was
    // not found.
    turn.signal.throwIfAborted();
    return { text: phrase(turn.w, 'I find no such line in my notes, so I left them alone.') };
  }
}

/** The script for a message about what the bot shall know, or none. */
export function rememberScript(message: string): Script | null {
  const text = withoutTags(message).trim();
  if (asksWhatIsKnown.test(text)) return tellNotes;
  // These come before the wishes, whose general “remember” pattern would also match and keep the
  // message as a plain fact. A text of more than 2000 characters skips this loop and goes on to
  // the wishes.
  for (const pattern of text.length <= LONGEST_TERM ? forAll : []) {
    const [, name = '', detail = ''] = pattern.exec(text) ?? [];
    if (name) {
      return withTool('propose_team_memory', async (turn) =>
        askFor(turn, '', proposeFact(turn, { kind: 'term', name, detail })),
      );
    }
  }
  for (const [pattern, read] of wishes) {
    const [, first, second = ''] = pattern.exec(text) ?? [];
    if (first) return (turn) => change(turn, read(first, second));
  }
  return null;
}
