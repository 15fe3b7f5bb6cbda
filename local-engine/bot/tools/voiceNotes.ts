/*
 * Turns text into speech, stores the recording as a file and attaches it to the conversation.
 * There are two ways in: the model calls the tool and the note is posted as a message of its own,
 * or `addVoiceNote` reads out a finished answer and attaches the note to that same message. Both
 * ask `canRecord` first and share `recordVoiceNote`, but the tool reports failures by throwing,
 * while `addVoiceNote` catches them.
 */
import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { synthesizeSpeech } from '../../integrations/models/textToSpeech';
import { requireBot } from '../../workspaces/bots/bots';
import { addFile, toAttachment } from '../../workspaces/files/files';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { changeMessage } from '../../workspaces/threads/messages';
import { readBranch } from '../../workspaces/threads/threadContext';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';

const MB = 1024 * 1024;

async function recordVoiceNote(w: Workspace, botId: string, text: string) {
  const { content, mime } = await synthesizeSpeech(w, text);
  // The file extension comes from the MIME type: `audio/mpeg` gives `voice-note.mp3`,
  // `audio/x-wav` gives `voice-note.wav` and `audio/ogg` gives `voice-note.ogg`.
  const name = `voice-note.${mime === 'audio/mpeg' ? 'mp3' : mime.replace(/^audio\/(x-)?/, '')}`;
  return toAttachment(await addFile(w, { name, mime, content, botId, maxBytes: 50 * MB }));
}

/**
 * Only an explicit `false` forbids voice notes; a bot without this setting may record.
 */
const canRecord = (w: Workspace, botId: string): boolean =>
  requireBot(w, botId).settings.voiceNotes !== false;

export const voiceNoteTool: BuiltInTool = {
  name: 'generate_speech',
  description: 'Sends the user a voice note with these words, spoken in your voice.',
  parameters: { text: { type: 'string' } },
  required: ['text'],
  describeStep: ({ text }) => String(text ?? '').slice(0, 80),
  async run(turn, { text }) {
    const { w, botId } = turn;
    if (!canRecord(w, botId)) throw new Error('The user does not want voice notes from this bot.');
    const attachment = await recordVoiceNote(w, botId, String(text ?? ''));
    // The turn may have been stopped while the speech was made. Without this check the note would
    // still be posted; the stored file is there by then either way.
    turn.signal.throwIfAborted();
    turn.post({ text: '', attachments: [attachment] });
    return 'The user has received the voice note.';
  },
};

/** Adds a voice note to a finished answer if the user wants one for every answer. */
export async function addVoiceNote({ w, id, botId, threadId }: Turn): Promise<void> {
  try {
    // The bot's own setting wins even when it is `false`, because `??` falls back to the general
    // one only for null or undefined.
    const isWanted =
      requireBot(w, botId).settings.voiceNoteEveryReply ?? readConfigGroup(w, 'tts').everyReply;
    if (isWanted !== true || !canRecord(w, botId)) return;
    // Picks the message that ended this very turn, since the branch also holds earlier turns and
    // other messages of this one.
    const answer = readBranch(w, threadId).findLast((one) => one.turnId === id && one.turnTerminal);
    if (!answer?.text.trim()) return;
    const note = await recordVoiceNote(w, botId, answer.text);
    changeMessage(w, threadId, answer.id, ({ attachments = [] }) => ({
      attachments: [...attachments, note],
    }));
  } catch (error) {
    // The answer is complete without a voice note, so expected errors of the voice service are
    // ignored.
    if (!(error instanceof ApiError)) console.error(error);
  }
}
