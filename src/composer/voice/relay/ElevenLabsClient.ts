import {
  asRecord,
  asSentText,
  isNumber,
  nonEmptyText,
  type RawRecord,
} from '../../../engine/records/coerce';
import { VoiceAgentClient } from './VoiceAgentClient';

const USUAL_RATE = 16_000;
/** More sound of the same answer may still be on its way. */
const GRACE_MS = 3000;

export function pcmRateOf(format: unknown): number {
  const [, digits] = /^pcm_(\d{4,6})$/.exec(asSentText(format)) ?? [];
  const rate = Number(digits);
  return rate >= 8000 && rate <= 48_000 ? rate : USUAL_RATE;
}

/** Speaks with a conversational agent of ElevenLabs. */
export class ElevenLabsClient extends VoiceAgentClient {
  protected readonly name = 'ElevenLabs';
  private isAnswering = false;
  /** Sound up to this event belongs to an answer that the user has cut off. */
  private interruptedAt = Number.NEGATIVE_INFINITY;
  private answerId: string | null = null;
  private grace: ReturnType<typeof setTimeout> | undefined;

  sendUserMessage(text: string, { audio }: { audio: boolean }): void {
    this.post({ type: audio ? 'user_message' : 'contextual_update', text });
  }

  protected connect(): void {
    const { signed_url: url, instructions, voice_id } = this.options.sessionToken;
    this.open(asSentText(url), {
      type: 'conversation_initiation_client_data',
      conversation_config_override: {
        agent: { prompt: { prompt: instructions } },
        ...(nonEmptyText(voice_id) && { tts: { voice_id } }),
      },
    });
  }

  protected canSend(): boolean {
    return this.isReady;
  }

  protected soundMessage(chunk: string): RawRecord {
    return { user_audio_chunk: chunk };
  }

  protected isTurn({ type }: RawRecord): boolean {
    return type === 'user_message';
  }

  protected whenIdle(): void {
    clearTimeout(this.grace);
    if (this.isAnswering) this.grace = setTimeout(() => this.fallSilent(), GRACE_MS);
    else this.fallSilent();
  }

  protected lost(code: number): void {
    if (this.isReady) this.endBecause('connection_lost');
    else this.failEarly(code);
  }

  protected override shut(): void {
    clearTimeout(this.grace);
    super.shut();
  }

  protected read(message: RawRecord): void {
    const type = asSentText(message.type);
    const event = asRecord(message[`${type}_event`]);
    switch (type) {
      case 'conversation_initiation_metadata':
        this.noteAnswer();
        if (!this.audio) void this.startSound(pcmRateOf(event.agent_output_audio_format));
        break;
      case 'ping':
        this.sendNow({ type: 'pong', event_id: event.event_id });
        break;
      case 'audio':
        this.play(event);
        break;
      case 'user_transcript':
        this.hear(asSentText(asRecord(message.user_transcription_event).user_transcript).trim());
        break;
      case 'agent_response':
        this.answerId = `a${this.phrases}`;
        this.tellAnswer(event.agent_response);
        break;
      case 'agent_response_correction':
        this.tellAnswer(event.corrected_agent_response);
        break;
      case 'agent_response_complete':
        this.isAnswering = false;
        if (this.audio?.idle) this.whenIdle();
        break;
      case 'interruption':
        if (isNumber(event.event_id)) this.interruptedAt = event.event_id;
        this.isAnswering = false;
        this.audio?.flush();
        this.whenIdle();
        break;
      case 'client_tool_call':
        void this.answerCall(asRecord(message.client_tool_call));
        break;
    }
  }

  private play({ audio_base_64, event_id }: RawRecord): void {
    const sound = asSentText(audio_base_64);
    const isCutOff = isNumber(event_id) && event_id <= this.interruptedAt;
    if (sound === '' || !this.audio || isCutOff) return;
    clearTimeout(this.grace);
    this.isAnswering = true;
    this.speak(sound);
  }

  private hear(text: string): void {
    if (text === '') return;
    const phrase = { segmentId: `s${this.phrases}`, text, final: true };
    this.phrases += 1;
    this.options.callbacks.onUserTranscript(phrase);
  }

  private tellAnswer(answer: unknown): void {
    const text = asSentText(answer).trim();
    if (text === '' || this.answerId === null) return;
    this.options.callbacks.onAgentResponseDelta({ segmentId: this.answerId, text });
  }

  private async answerCall({ tool_call_id, tool_name, parameters }: RawRecord): Promise<void> {
    const { result, isError } = await this.runTool(
      asSentText(tool_name),
      parameters,
      asSentText(tool_call_id),
    ).catch(() => ({ result: 'The request failed.', isError: true }));
    this.post({ type: 'client_tool_result', tool_call_id, result, is_error: isError });
  }
}
