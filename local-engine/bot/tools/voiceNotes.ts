import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { addFile, attachmentOf } from '../../homes/files/files';
import { readGroup } from '../../homes/settings/storedConfig';
import { readBranch } from '../../homes/threads/history';
import { changeMessage } from '../../homes/threads/messages';
import { speak } from '../../reach/models/speech';
import type { Turn } from '../turn/turn';
import type { OwnTool } from './tools';

const MB = 1024 * 1024;

async function record(w: Workspace, botId: string, text: string) {
  const { content, mime } = await speak(w, text);
  const name = `voice-note.${mime === 'audio/mpeg' ? 'mp3' : mime.replace(/^audio\/(x-)?/, '')}`;
  return attachmentOf(await addFile(w, { name, mime, content, botId, maxBytes: 50 * MB }));
}

const mayRecord = (w: Workspace, botId: string): boolean =>
  findBot(w, botId).settings.voiceNotes !== false;

export const voiceNoteTool: OwnTool = {
  name: 'generate_speech',
  description: 'Sends the user a voice note with these words, spoken in your voice.',
  fields: { text: { type: 'string' } },
  needed: ['text'],
  detail: ({ text }) => String(text ?? '').slice(0, 80),
  async work(turn, { text }) {
    const { w, botId } = turn;
    if (!mayRecord(w, botId)) throw new Error('The user wants no voice notes from this bot.');
    const attachment = await record(w, botId, String(text ?? ''));
    turn.signal.throwIfAborted();
    turn.post({ text: '', attachments: [attachment] });
    return 'The user has the voice note.';
  },
};

/** Adds the spoken words to a finished answer where the user wants that for every one. */
export async function addVoiceNote({ w, id, botId, threadId }: Turn): Promise<void> {
  try {
    const wished = findBot(w, botId).settings.voiceNoteEveryReply ?? readGroup(w, 'tts').everyReply;
    if (wished !== true || !mayRecord(w, botId)) return;
    const answer = readBranch(w, threadId).findLast((one) => one.turnId === id && one.turnTerminal);
    if (!answer?.text.trim()) return;
    const note = await record(w, botId, answer.text);
    changeMessage(w, threadId, answer.id, ({ attachments = [] }) => ({
      attachments: [...attachments, note],
    }));
  } catch (error) {
    // Without a voice the answer is still complete; why there is none stands beside the voice.
    if (!(error instanceof Refusal)) console.error(error);
  }
}
