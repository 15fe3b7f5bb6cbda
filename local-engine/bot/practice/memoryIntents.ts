/*
 * Recognises messages about the bot's memory and returns a handler that shows, changes or extends
 * it. A message is tried as a question about the notes, then as a fact for all bots, then as a
 * change to the bot's own notes. Facts for all bots only lead to an approval request, while the
 * bot's own notes are changed at once in a visible step.
 */
import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { translate } from '../../base/texts/language';
import { findNote } from '../../workspaces/memory/memory';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { requestApproval } from '../approvals/requestApproval';
import { makeTeamFactCard } from '../tools/memoryTools';
import { isFactKnown, type MemoryUpdate, updateMemory } from '../tools/updateMemory';
import type { Answer, Turn, TurnHandler } from '../turn/turn';
import { withTool } from './withTool';

/**
 * The name ends at the first “is”, colon or dash that has text after it. “Remember for all: Anna
 * is our accountant” gives the name “Anna” and the detail “our accountant”.
 */
const teamFactPatterns = [
  /^(?:please )?remember for (?:all|everyone)[:,]?\s+(\S.*?)(?<!\s)(?:\s+is\s+|\s*[:–—]\s*)(.+)$/is,
  /^(?:пожалуйста, )?запомни(?:те)? для всех[:,]?\s+(\S.*?)(?<!\s)(?:,?\s+это\s+|\s*[:–—]\s*)(.+)$/is,
];

/**
 * Patterns of typed requests, and of the messages that the buttons beside a remembered fact send.
 */
const memoryPatterns: [pattern: RegExp, read: (first: string, second: string) => MemoryUpdate][] = [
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

/**
 * In characters. Longer messages are not searched for a term that the user explains to all bots.
 */
const MAX_TERM_LENGTH = 2000;

const listPattern =
  /^(?:what do you (?:remember|know)(?: about me)?|что ты (?:помнишь|знаешь)(?: обо мне)?)\s*\??$/i;

const showNotes: TurnHandler = async ({ w, botId }) => {
  const notes = findNote(w, botId, MAIN_NOTE)?.text.trim();
  if (!notes) return { text: translate(w, 'My notes are still empty.') };
  return { text: translate(w, 'Here are my notes:\n\n{notes}', { notes }) };
};

/**
 * Mirrors the three forms of an update: replaces with a fact corrects, replaces with an empty fact
 * removes, and a fact alone adds.
 */
function describeResult({ replaces, fact }: MemoryUpdate): string {
  if (replaces)
    return fact ? "I've corrected that in my notes." : "I've removed that from my notes.";
  return "I've noted that. You can see it in **Turn changes** below, and open my memory from there to change it.";
}

async function changeMemory(turn: Turn, update: MemoryUpdate): Promise<Answer> {
  // Applies to additions only. A correction or removal has to go through even if its new text is
  // already known.
  if (!update.replaces && isFactKnown(turn, update.fact)) {
    return { text: translate(turn.w, "I know that already: it's in my notes.") };
  }
  // A removal has an empty fact, so the step shows the removed text instead.
  const step = { name: 'memory_update', detail: update.fact || (update.replaces ?? '') };
  try {
    await turn.steps.run({ ...step, work: () => updateMemory(turn, update) });
    return { text: translate(turn.w, describeResult(update)) };
  } catch {
    // A stopped turn has to end here. Without this line it would be reported as a note that was
    // not found.
    turn.signal.throwIfAborted();
    return { text: translate(turn.w, "I can't find that in my notes, so I haven't changed them.") };
  }
}

/** Returns the handler for a message about what the bot should remember, or null. */
export function findMemoryHandler(message: string): TurnHandler | null {
  const text = withoutAttachmentTags(message).trim();
  if (listPattern.test(text)) return showNotes;
  // These patterns come before memoryPatterns, whose general “remember” would also match “remember
  // for all” and store it as the bot's own note. Above the length limit, or without a separator, a
  // message does fall through to that.
  for (const pattern of text.length <= MAX_TERM_LENGTH ? teamFactPatterns : []) {
    const [, name = '', detail = ''] = pattern.exec(text) ?? [];
    if (name) {
      return withTool('propose_team_memory', async (turn) =>
        requestApproval(turn, '', makeTeamFactCard(turn, { kind: 'term', name, detail })),
      );
    }
  }
  for (const [pattern, toUpdate] of memoryPatterns) {
    // Patterns with one group leave second empty, and a failed match leaves first undefined.
    const [, first, second = ''] = pattern.exec(text) ?? [];
    if (first) return (turn) => changeMemory(turn, toUpdate(first, second));
  }
  return null;
}
