/*
 * Translates between the voice client's base class and the message format of Gemini Live.
 * Transcribed speech collects in one phrase, which is finished when the agent starts to answer,
 * when the turn completes or when held tool calls are released. Audio goes to playback, and tool
 * results go back as messages. A connection accepts messages only once its setup is confirmed.
 * When it is lost, the latest resumption handle carries the session over to a new connection, and
 * answers to calls that the resumed session does not know are sent as text.
 */
import { AGENT_TAG } from '../../../engine/agentTag';
import {
  asList,
  asRecord,
  asSentText,
  asTrue,
  isRecord,
  nonEmptyText,
  type RawRecord,
} from '../../../engine/records/coerce';
import { translate } from '../../../i18n/translate';
import { GeminiToolCalls } from './GeminiToolCalls';
import { StuckPhraseNotice } from './StuckPhraseNotice';
import { VoiceAgentClient } from './VoiceAgentClient';

const PLAYBACK_RATE = 24_000;
/**
 * Counts over the life of the client. A successful resumption does not set the count back.
 */
const MAX_RESUMPTIONS = 12;

/**
 * With `turnComplete` false, the text is added to the conversation without asking the agent for an
 * answer.
 */
const createTextTurn = (text: string, turnComplete: boolean): RawRecord => ({
  clientContent: { turns: [{ role: 'user', parts: [{ text }] }], turnComplete },
});

/**
 * The client for Gemini Live. The service closes each connection after some minutes, and this
 * client resumes the session with a new one.
 */
export class GeminiLiveClient extends VoiceAgentClient {
  protected readonly name = 'Gemini';
  private isSetUp = false;
  private resumptionHandle: string | null = null;
  private resumptions = 0;
  /** The service has announced that it will close this connection. */
  private isClosingSoon = false;
  /**
   * False from the first audio of an answer until its turn ends, so that a gap in the playback
   * queue in between does not count as the end of speech.
   */
  private isTurnComplete = true;
  /** The user has finished a phrase that the agent has not answered yet. */
  private hasPendingPhrase = false;
  private userText = '';
  private agentText = '';
  private readonly toolCalls = new GeminiToolCalls((calls) => {
    // The order matters: finishing the phrase marks it as pending, and these calls are the agent's
    // reaction to it, so the mark is removed afterwards.
    this.finishPhrase();
    this.hasPendingPhrase = false;
    for (const call of calls) void this.answerToolCall(call);
  });
  private readonly stuckPhraseNotice = new StuckPhraseNotice(
    translate(
      'Gemini услышал начало фразы, но не её конец. Если ответа нет, выключите и снова включите микрофон.',
    ),
    (text) => this.options.callbacks.onNotice?.(text),
  );

  sendUserMessage(text: string, { audio }: { audio: boolean }): void {
    this.post(createTextTurn(text, audio));
  }

  override setMicMuted(isMuted: boolean): void {
    // `isMuted` still holds the old state here, because the base class is called last. Muting
    // twice therefore ends the audio stream once.
    if (isMuted && !this.isMuted) {
      this.stuckPhraseNotice.clear();
      // Sent immediately, because a queued message could end the user's next phrase after the
      // microphone is switched on again.
      if (this.isSetUp) this.sendNow({ realtimeInput: { audioStreamEnd: true } });
    }
    super.setMicMuted(isMuted);
  }

  protected connect(): void {
    const { ws_url: url, token, model } = this.options.sessionToken;
    const address = `${asSentText(url)}?access_token=${encodeURIComponent(asSentText(token))}`;
    // Without a handle, the empty object starts a new session and asks the service to send handles
    // for it.
    const sessionResumption =
      this.resumptionHandle === null ? {} : { handle: this.resumptionHandle };
    this.openConnection(address, { setup: { model, sessionResumption } });
  }

  protected canSend(): boolean {
    return this.isSetUp;
  }

  protected createAudioMessage(data: string): RawRecord {
    return { realtimeInput: { audio: { mimeType: 'audio/pcm;rate=16000', data } } };
  }

  protected isUserTurn(message: RawRecord): boolean {
    return 'clientContent' in message;
  }

  protected onPlaybackIdle(): void {
    if (this.isTurnComplete) this.finishSpeaking();
  }

  protected handleMessage(message: RawRecord): void {
    if (message.setupComplete !== undefined && !this.isSetUp) this.completeSetup();
    this.handleContent(message);
    // Content is handled before the handle below. Tool calls in the same message are thus already
    // recorded when `onResumable` clears the list of calls that could be lost.
    if (message.goAway !== undefined) this.isClosingSoon = true;
    const { resumable, newHandle } = asRecord(message.sessionResumptionUpdate);
    const handle = asTrue(resumable) ? nonEmptyText(newHandle) : null;
    // An update without a usable handle leaves the previous one in place, and calls received since
    // then still count as possibly lost.
    if (handle === null) return;
    this.resumptionHandle = handle;
    this.toolCalls.onResumable();
  }

  protected onConnectionLost(code: number): void {
    this.stuckPhraseNotice.stop();
    // Must be read before `isSetUp` is reset. A connection that drops before its setup is
    // confirmed is not resumed, even if a handle from an earlier one exists.
    const canResume =
      this.isSetUp && this.resumptionHandle !== null && this.resumptions < MAX_RESUMPTIONS;
    this.isSetUp = false;
    // The interrupted answer does not continue after the connection is resumed.
    this.endTurn();
    if (canResume) {
      this.resumptions += 1;
      this.toolCalls.onResumed();
      this.connect();
    } else if (!this.isReady) this.failBeforeStart(code);
    else this.endWithReason(this.isClosingSoon ? 'conversation_timeout' : 'connection_lost');
  }

  protected override prepareMessage(message: RawRecord): RawRecord {
    // A resumed session cannot match the id of a stale call, so its result is sent as a text turn.
    // For example, the result "Done" becomes the agent tag followed by "Done". Other messages pass
    // unchanged.
    const [answer] = asList(asRecord(message.toolResponse).functionResponses).map(asRecord);
    if (!answer || !this.toolCalls.isStale(answer.id)) return message;
    return createTextTurn(`${AGENT_TAG} ${asRecord(answer.response).result}`, true);
  }

  protected override closeConnection(): void {
    this.stuckPhraseNotice.stop();
    this.toolCalls.stop();
    super.closeConnection();
  }

  protected handleContent(message: RawRecord): void {
    const { voiceActivityType } = asRecord(message.voiceActivity);
    if (voiceActivityType === 'ACTIVITY_START' && !this.isMuted) this.stuckPhraseNotice.begin();
    if (voiceActivityType === 'ACTIVITY_END') this.stuckPhraseNotice.clear();
    const content = asRecord(message.serverContent);
    // The transcript is read before the answer, so text in the same message still joins the phrase
    // that the answer finishes. New text also restarts the quiet period of held calls: with text
    // 300 ms after the hold, they are released at 700 ms instead of 400.
    if (this.readTranscript(content)) this.toolCalls.waitForQuiet();
    for (const part of asList(asRecord(content.modelTurn).parts)) {
      const { mimeType, data } = asRecord(asRecord(part).inlineData);
      if (!asSentText(mimeType).startsWith('audio/')) continue;
      this.onAnswerStart();
      this.isTurnComplete = false;
      this.playSpeech(asSentText(data));
    }
    const said = nonEmptyText(asRecord(content.outputTranscription).text);
    if (said) {
      this.onAnswerStart();
      this.agentText += said;
      // Carries the whole answer so far, not just the new piece. Finishing the user's phrase
      // raises the count first, so phrase s0 is normally answered by a1.
      const answer = { segmentId: `a${this.phraseCount}`, text: this.agentText };
      this.options.callbacks.onAgentResponseDelta(answer);
    }
    const [isInterrupted, isComplete] = [content.interrupted, content.turnComplete].map(asTrue);
    if (isInterrupted) this.audio?.flush();
    if (isComplete) this.finishPhraseUnlessHolding();
    // Comes after the phrase is finished, because that sets `hasPendingPhrase` again. Flushing the
    // playback does not trigger its idle callback, so `endTurn` has to report the end of speech
    // after an interruption.
    if (isInterrupted || isComplete) {
      this.agentText = '';
      this.hasPendingPhrase = false;
      this.endTurn();
    }
    this.toolCalls.cancel(asList(asRecord(message.toolCallCancellation).ids));
    const calls = asList(asRecord(message.toolCall).functionCalls).filter(isRecord);
    if (calls.length === 0) return;
    this.stuckPhraseNotice.clear();
    // If the agent spoke before calling the tool, `userText` is already empty and only the pending
    // mark shows that the user said something. Without either, the calls wait for a transcript or
    // the time limit.
    this.toolCalls.hold(calls, this.userText !== '' || this.hasPendingPhrase);
  }

  /**
   * Appends the transcribed text to the user's phrase. Returns false if the message contains
   * none.
   */
  protected readTranscript(content: RawRecord): boolean {
    const text = nonEmptyText(asRecord(content.inputTranscription).text);
    if (!text) return false;
    this.stuckPhraseNotice.clear();
    this.userText += text;
    this.emitTranscript(false);
    return true;
  }

  protected finishPhrase(): void {
    // Several events can finish the same phrase. The empty check keeps the later ones from sending
    // a second final transcript or raising the count.
    if (this.userText === '') return;
    this.emitTranscript(true);
    this.userText = '';
    this.phraseCount += 1;
    this.hasPendingPhrase = true;
  }

  private completeSetup(): void {
    // Set before anything is sent, because `canSend` depends on it.
    this.isSetUp = true;
    this.confirmConnection();
    this.isClosingSoon = false;
    // Audio that already exists, as after a resumption, is kept instead of being started again.
    if (this.audio) this.flush();
    else void this.startAudio(PLAYBACK_RATE);
  }

  private emitTranscript(final: boolean): void {
    const phrase = { segmentId: `s${this.phraseCount}`, text: this.userText, final };
    this.options.callbacks.onUserTranscript(phrase);
  }

  private onAnswerStart(): void {
    this.stuckPhraseNotice.clear();
    this.finishPhraseUnlessHolding();
  }

  /**
   * Finishes the user's phrase, unless tool calls are being held back. Those finish it themselves
   * once the user has stopped speaking.
   */
  private finishPhraseUnlessHolding(): void {
    if (!this.toolCalls.isHolding) this.finishPhrase();
  }

  /**
   * Speech ends when the turn is complete and the queue is empty, whichever comes last. If audio
   * is still playing, `onPlaybackIdle` finishes it later.
   */
  private endTurn(): void {
    this.isTurnComplete = true;
    if (this.audio?.idle) this.finishSpeaking();
  }

  private async answerToolCall({ id, name, args }: RawRecord): Promise<void> {
    try {
      const { result } = await this.runTool(asSentText(name), args, asSentText(id));
      // Checked after the tool has run, because the cancellation can arrive in the meantime.
      if (this.toolCalls.isCancelled(id)) return;
      const response = { result, scheduling: 'WHEN_IDLE' };
      this.post({ toolResponse: { functionResponses: [{ id, name, response }] } });
    } catch {
      // If the tool fails, the agent gets no result and continues without it.
    }
  }
}
