/*
 * Puts together what a voice is told before a call: a prompt with the bot's identity, the rules
 * for speaking, the user's instructions, noted memory and the latest chat, plus the voice and the
 * pause. Everything is read anew from the workspace at each call of describeSpeaker, and nothing
 * is stored here. tellChat supplies the chat part within three limits from the live settings.
 */
import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { cutToBudget, findNote } from '../../homes/memory/memory';
import { readGroup } from '../../homes/settings/storedConfig';
import { withoutTags } from '../../homes/threads/attachments';
import { readBranch } from '../../homes/threads/history';
import type { LivePart } from './liveService';

const numberIn = (group: Record<string, unknown>, field: string, usual: number): number =>
  typeof group[field] === 'number' ? group[field] : usual;

/** The newest messages of the chat, as many as the user lets a call know. */
function tellChat(w: Workspace, threadId: string): string {
  // A limit that is not stored as a number falls back to the usual one. With 8000 characters in
  // all and 1000 per message, eight full messages bring the room to exactly 0 and still fit; a
  // ninth makes it -1000 and ends the walk.
  const live = readGroup(w, 'live');
  const most = numberIn(live, 'historyMessages', 20);
  const longest = numberIn(live, 'historyMessageChars', 1000);
  let room = numberIn(live, 'historyTotalChars', 8000);
  const lines: string[] = [];
  // The filter makes a new array, so reversing it in place below leaves the branch that was read
  // untouched.
  const said = readBranch(w, threadId).filter(({ kind }) => kind !== 'activity');
  // Walks from the newest message back, so that the oldest fall away first. A message that no
  // longer fits is dropped whole, and nothing older is tried after it.
  for (const { role, text } of said.reverse()) {
    const words = withoutTags(text).slice(0, longest);
    if (!words) continue;
    room -= words.length;
    if (lines.length >= most || room < 0) break;
    lines.push(`${role === 'user' ? 'User' : 'You'}: ${words}`);
  }
  // Back into the order in which it was said.
  return lines.reverse().join('\n');
}

const ALONE =
  'You can only talk here: work that needs tools, files or the web belongs into the chat. Never claim to have done any.';

/** Who speaks in a call: the bot, with what it knows and the voice that the user has given it.
 * `work` tells what the voice may do besides talking. */
export function describeSpeaker(
  w: Workspace,
  botId: string,
  threadId: string,
  work = ALONE,
): LivePart {
  const { name, title, description, instructions, liveVoice } = findBot(w, botId).settings;
  const memory = findNote(w, botId, MAIN_NOTE)?.text.trim();
  const chat = tellChat(w, threadId);
  // The bot's own voice goes before the one in the live settings; the fixed name below serves when
  // neither gives a text.
  const voice = liveVoice || readGroup(w, 'live').voice;
  const pause = readGroup(w, 'tts').callPauseMs;
  // Parts that are empty or missing are filtered out, so no heading stands in the prompt without
  // its content.
  return {
    pauseMs: typeof pause === 'number' ? pause : undefined,
    voice: typeof voice === 'string' && voice ? voice : 'marin',
    instructions: [
      `You are ${name}.${title ? ` Your role: ${title}.` : ''} ${description ?? ''}`.trim(),
      `You speak with the user on the phone. Answer in the language they speak, warmly and in a few short sentences, without lists or formatting. ${work}`,
      instructions?.trim() && `What the user has told you to do and to be:\n${instructions.trim()}`,
      memory &&
        `What you have noted about the user:\n${cutToBudget(memory, { maxLines: 80, maxBytes: 6000 })}`,
      chat && `What was said last in your chat with them:\n${chat}`,
    ]
      .filter(Boolean)
      .join('\n\n'),
  };
}
