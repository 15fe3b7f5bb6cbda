import { newUuid } from '../../../engine/newUuid';
import { getSpeechRate } from '../../../models/voice/speechRate';
import type { Selection } from '../../../shell/engineState/types';
import type { WorkspaceParts } from '../../../shell/screens/useWorkspace';
import { appendToDraft, focusComposer, getComposerState, updateFiles } from '../../composerState';
import { toAttachableFile } from '../../speech/audioFile';
import type { PendingAttachment } from '../../types';
import { uploadPendingAttachment } from '../../uploadPendingAttachment';
import { getCallStore } from '../callStore';
import { adjustSentAt, createReplyBaseline, type ReplyBaseline } from './botReply';
import type { TurnsCallConnection } from './createTurnsCall';
import { listenForPhrase } from './listenForPhrase';
import { sendPhrase } from './sendPhrase';
import { speakableText } from './speakableText';
import { speakText } from './speakText';
import { voiceCallId } from './voiceCallId';
import { waitForBotReply } from './waitForBotReply';

/** Connects a turns call to the thread in which it started. */
export function createTurnsCallConnection(
  { engine, settingsStore }: Pick<WorkspaceParts, 'engine' | 'settingsStore'>,
  target: Selection,
): TurnsCallConnection {
  const { threadId } = target;
  const composer = getComposerState(engine);
  const focusDraft = () => {
    if (engine.get().selection?.threadId === threadId) focusComposer();
  };
  const callId = `turns${newUuid()}`;
  let baseline: ReplyBaseline = { knownIds: new Set(), sentAt: 0 };
  let baselineTurn = 0;
  return {
    listen: listenForPhrase,
    async send(text, turn) {
      // A retry of the same phrase keeps the baseline of the first attempt, because the bot may
      // have received and answered that one.
      if (turn !== baselineTurn) baseline = createReplyBaseline(engine);
      baselineTurn = turn;
      // The id contains the number of the turn, so that the same text can be sent in different
      // turns.
      const sendId = voiceCallId(callId, `${turn}:${text}`);
      const { message } = await sendPhrase(engine, target, text, sendId);
      baseline = adjustSentAt(baseline, message);
    },
    waitForReply: (signal) => waitForBotReply(engine, target, baseline, signal),
    async speak(text, signal, onVoice) {
      const bot = engine.get().bots.find(({ id }) => id === target.botId) ?? null;
      const rate = await getSpeechRate(bot, settingsStore).catch(() => 1);
      const { config } = getCallStore(engine).get();
      await speakText(speakableText(text), { api: engine.api, config, rate, signal, onVoice });
    },
    insertIntoDraft(text) {
      appendToDraft(composer, threadId, text);
      focusDraft();
    },
    attachToDraft(recording) {
      const file = toAttachableFile(recording);
      const attachment: PendingAttachment = { uploadId: newUuid(), file, status: 'local' };
      updateFiles(composer, threadId, (files) => [...files, attachment]);
      // If this fails, the file is uploaded when the message is sent.
      uploadPendingAttachment({ engine, composer }, threadId, attachment).catch(() => {});
      focusDraft();
    },
  };
}
