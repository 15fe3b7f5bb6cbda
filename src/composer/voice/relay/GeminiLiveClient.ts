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
const MOST_RESUMPTIONS = 12;

const textTurn = (text: string, turnComplete: boolean): RawRecord => ({
  clientContent: { turns: [{ role: 'user', parts: [{ text }] }], turnComplete },
});

/** Speaks with Gemini Live, also over several lines: the service ends each after some minutes. */
export class GeminiLiveClient extends VoiceAgentClient {
  protected readonly name = 'Gemini';
  private isLinked = false;
  private handle: string | null = null;
  private resumptions = 0;
  /** The service has said that it will close this line. */
  private isGoingAway = false;
  private isTurnDone = true;
  /** Whether the user has finished a phrase that the agent has yet to deal with. */
  private hasHeardPhrase = false;
  private heard = '';
  private answer = '';
  private readonly calls = new GeminiToolCalls((calls) => {
    this.finishPhrase();
    this.hasHeardPhrase = false;
    for (const call of calls) void this.answerCall(call);
  });
  private readonly notice = new StuckPhraseNotice(
    translate(
      'Gemini услышал начало фразы, но не её конец. Если ответа нет, выключите и снова включите микрофон.',
    ),
    (text) => this.options.callbacks.onNotice?.(text),
  );

  sendUserMessage(text: string, { audio }: { audio: boolean }): void {
    this.post(textTurn(text, audio));
  }

  override setMicMuted(isMuted: boolean): void {
    if (isMuted && !this.isMuted) {
      this.notice.clear();
      // In the outbox it might wait, and then end what is said after the next press.
      if (this.isLinked) this.sendNow({ realtimeInput: { audioStreamEnd: true } });
    }
    super.setMicMuted(isMuted);
  }

  protected connect(): void {
    const { ws_url: url, token, model } = this.options.sessionToken;
    const address = `${asSentText(url)}?access_token=${encodeURIComponent(asSentText(token))}`;
    const sessionResumption = this.handle === null ? {} : { handle: this.handle };
    this.open(address, { setup: { model, sessionResumption } });
  }

  protected canSend(): boolean {
    return this.isLinked;
  }

  protected soundMessage(data: string): RawRecord {
    return { realtimeInput: { audio: { mimeType: 'audio/pcm;rate=16000', data } } };
  }

  protected isTurn(message: RawRecord): boolean {
    return 'clientContent' in message;
  }

  protected whenIdle(): void {
    if (this.isTurnDone) this.fallSilent();
  }

  protected read(message: RawRecord): void {
    if (message.setupComplete !== undefined && !this.isLinked) this.link();
    this.hear(message);
    if (message.goAway !== undefined) this.isGoingAway = true;
    const { resumable, newHandle } = asRecord(message.sessionResumptionUpdate);
    const handle = asTrue(resumable) ? nonEmptyText(newHandle) : null;
    if (handle === null) return;
    this.handle = handle;
    this.calls.noteResumable();
  }

  protected lost(code: number): void {
    this.notice.stop();
    const canResume = this.isLinked && this.handle !== null && this.resumptions < MOST_RESUMPTIONS;
    this.isLinked = false;
    // What the agent was saying does not go on.
    this.endSpeech();
    if (canResume) {
      this.resumptions += 1;
      this.calls.noteResumed();
      this.connect();
    } else if (!this.isReady) this.failEarly(code);
    else this.endBecause(this.isGoingAway ? 'conversation_timeout' : 'connection_lost');
  }

  protected override renew(message: RawRecord): RawRecord {
    const [answer] = asList(asRecord(message.toolResponse).functionResponses).map(asRecord);
    if (!answer || !this.calls.isForgotten(answer.id)) return message;
    return textTurn(`${AGENT_TAG} ${asRecord(answer.response).result}`, true);
  }

  protected override shut(): void {
    this.notice.stop();
    this.calls.stop();
    super.shut();
  }

  protected hear(message: RawRecord): void {
    const { voiceActivityType } = asRecord(message.voiceActivity);
    if (voiceActivityType === 'ACTIVITY_START' && !this.isMuted) this.notice.begin();
    if (voiceActivityType === 'ACTIVITY_END') this.notice.clear();
    const content = asRecord(message.serverContent);
    if (this.hearPiece(content)) this.calls.waitForQuiet();
    for (const part of asList(asRecord(content.modelTurn).parts)) {
      const { mimeType, data } = asRecord(asRecord(part).inlineData);
      if (!asSentText(mimeType).startsWith('audio/')) continue;
      this.beginAnswer();
      this.isTurnDone = false;
      this.speak(asSentText(data));
    }
    const said = nonEmptyText(asRecord(content.outputTranscription).text);
    if (said) {
      this.beginAnswer();
      this.answer += said;
      const answer = { segmentId: `a${this.phrases}`, text: this.answer };
      this.options.callbacks.onAgentResponseDelta(answer);
    }
    const [isInterrupted, isComplete] = [content.interrupted, content.turnComplete].map(asTrue);
    if (isInterrupted) this.audio?.flush();
    if (isComplete) this.finishRequest();
    if (isInterrupted || isComplete) {
      this.answer = '';
      this.hasHeardPhrase = false;
      this.endSpeech();
    }
    this.calls.cancel(asList(asRecord(message.toolCallCancellation).ids));
    const calls = asList(asRecord(message.toolCall).functionCalls).filter(isRecord);
    if (calls.length === 0) return;
    this.notice.clear();
    this.calls.hold(calls, this.heard !== '' || this.hasHeardPhrase);
  }

  /** Adds what the user has said on to their phrase; tells whether there was anything. */
  protected hearPiece(content: RawRecord): boolean {
    const piece = nonEmptyText(asRecord(content.inputTranscription).text);
    if (!piece) return false;
    this.notice.clear();
    this.heard += piece;
    this.tellPhrase(false);
    return true;
  }

  protected finishPhrase(): void {
    if (this.heard === '') return;
    this.tellPhrase(true);
    this.heard = '';
    this.phrases += 1;
    this.hasHeardPhrase = true;
  }

  private link(): void {
    this.isLinked = true;
    this.noteAnswer();
    this.isGoingAway = false;
    if (this.audio) this.flush();
    else void this.startSound(PLAYBACK_RATE);
  }

  private tellPhrase(final: boolean): void {
    const phrase = { segmentId: `s${this.phrases}`, text: this.heard, final };
    this.options.callbacks.onUserTranscript(phrase);
  }

  private beginAnswer(): void {
    this.notice.clear();
    this.finishRequest();
  }

  /** A call that is held back ends the phrase itself, once nothing more comes. */
  private finishRequest(): void {
    if (!this.calls.isHolding) this.finishPhrase();
  }

  private endSpeech(): void {
    this.isTurnDone = true;
    if (this.audio?.idle) this.fallSilent();
  }

  private async answerCall({ id, name, args }: RawRecord): Promise<void> {
    try {
      const { result } = await this.runTool(asSentText(name), args, asSentText(id));
      if (this.calls.isCancelled(id)) return;
      const response = { result, scheduling: 'WHEN_IDLE' };
      this.post({ toolResponse: { functionResponses: [{ id, name, response }] } });
    } catch {
      // The agent goes on without an answer.
    }
  }
}
