/*
 * Builds what a voice service is told about the speaker: pause length, voice and one instruction
 * text. `createSpeakerSettings` joins the bot's settings, its main note and the recent chat from
 * `formatChatHistory`, and leaves out sections that are empty. Everything is read when the
 * function runs, so later changes to the bot, the note or the chat don't reach settings that were
 * already returned.
 */
import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import type { Workspace } from '../../context';
import { requireBot } from '../../workspaces/bots/bots';
import { findNote, truncateText } from '../../workspaces/memory/memory';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { readBranch } from '../../workspaces/threads/threadContext';
import type { SpeakerSettings } from './liveService';

/**
 * A stored 0 counts as a number and is kept; the fallback applies only to a missing or non-numeric
 * value.
 */
const numberIn = (group: Record<string, unknown>, field: string, fallback: number): number =>
  typeof group[field] === 'number' ? group[field] : fallback;

/** The latest messages of the chat, within the limits that the user has set for calls. */
function formatChatHistory(w: Workspace, threadId: string): string {
  const live = readConfigGroup(w, 'live');
  const maxMessages = numberIn(live, 'historyMessages', 20);
  const maxLength = numberIn(live, 'historyMessageChars', 1000);
  let remaining = numberIn(live, 'historyTotalChars', 8000);
  const lines: string[] = [];
  const messages = readBranch(w, threadId).filter(({ kind }) => kind !== 'activity');
  // Goes from the newest message back, so that the limits drop the oldest ones. The first message
  // that doesn't fit ends the loop instead of being skipped, which keeps the history without gaps.
  // With the defaults, eight messages of 1000 characters bring `remaining` to 0 and a ninth ends
  // it.
  for (const { role, text } of messages.reverse()) {
    const words = withoutAttachmentTags(text).slice(0, maxLength);
    if (!words) continue;
    remaining -= words.length;
    if (lines.length >= maxMessages || remaining < 0) break;
    lines.push(`${role === 'user' ? 'User' : 'You'}: ${words}`);
  }
  return lines.reverse().join('\n');
}

const TALK_ONLY =
  'You can only talk here: work that needs tools, files or the web belongs in the chat. Never claim to have done any.';

/**
 * Describes who speaks in a call: the bot with its instructions, its memory and its voice. `work`
 * says what the voice may do besides talking.
 */
export function createSpeakerSettings(
  w: Workspace,
  botId: string,
  threadId: string,
  work = TALK_ONLY,
): SpeakerSettings {
  const { name, title, description, instructions, liveVoice } = requireBot(w, botId).settings;
  const memory = findNote(w, botId, MAIN_NOTE)?.text.trim();
  const chat = formatChatHistory(w, threadId);
  // The bot's own voice wins over the one set for all calls.
  const voice = liveVoice || readConfigGroup(w, 'live').voice;
  const pause = readConfigGroup(w, 'tts').callPauseMs;
  return {
    pauseMs: typeof pause === 'number' ? pause : undefined,
    voice: typeof voice === 'string' && voice ? voice : 'marin',
    instructions: [
      `You are ${name}.${title ? ` Your role: ${title}.` : ''} ${description ?? ''}`.trim(),
      `You speak with the user on the phone. Answer in the language they speak, warmly and in a few short sentences, without lists or formatting. ${work}`,
      instructions?.trim() && `What the user has told you to do and to be:\n${instructions.trim()}`,
      memory &&
        `What you have noted about the user:\n${truncateText(memory, { maxLines: 80, maxBytes: 6000 })}`,
      chat && `What was said last in your chat with them:\n${chat}`,
    ]
      .filter(Boolean)
      .join('\n\n'),
  };
}
