/*
 * Translates between the JSON events of an ElevenLabs agent and the callbacks of the shared voice
 * client. The metadata event confirms the connection and starts the audio, after which sound,
 * transcripts and tool calls can flow. The turn state decides when the agent counts as silent: a
 * pause in the playback is enough only once the answer is complete or interrupted, otherwise a
 * delay has to pass first. Interruption ids keep late audio of an abandoned answer from being
 * played.
 */
import {
  asRecord,
  asSentText,
  isNumber,
  nonEmptyText,
  type RawRecord,
} from '../../../engine/records/coerce';
import { VoiceAgentClient } from './VoiceAgentClient';

const DEFAULT_RATE = 16_000;
/**
 * When the playback pauses within an answer, the agent counts as silent only after this time,
 * because more audio may still arrive.
 */
const SILENCE_DELAY_MS = 3000;

/**
 * Takes the sample rate from a name such as "pcm_22050". For "ulaw_8000" nothing matches, the rate
 * becomes NaN and both comparisons fail, so the default applies. "pcm_96000" matches but is out of
 * range and gives the default too.
 */
export function pcmRateOf(format: unknown): number {
  const [, digits] = /^pcm_(\d{4,6})$/.exec(asSentText(format)) ?? [];
  const rate = Number(digits);
  return rate >= 8000 && rate <= 48_000 ? rate : DEFAULT_RATE;
}

/** The client for conversational agents of ElevenLabs. */
export class ElevenLabsClient extends VoiceAgentClient {
  protected readonly name = 'ElevenLabs';
  /**
   * True from the first played audio of an answer until the agent completes it or is interrupted.
   */
  private isAnswering = false;
  /**
   * The id of the last interruption. Audio events up to this id belong to the interrupted answer.
   */
  private interruptedAt = Number.NEGATIVE_INFINITY;
  /**
   * The segment id of the latest answer. It stays null until the first answer, and a correction
   * that comes before then is ignored.
   */
  private answerId: string | null = null;
  private silenceTimer: ReturnType<typeof setTimeout> | undefined;

  sendUserMessage(text: string, { audio }: { audio: boolean }): void {
    this.post({ type: audio ? 'user_message' : 'contextual_update', text });
  }

  protected connect(): void {
    const { signed_url: url, instructions, voice_id } = this.options.sessionToken;
    this.openConnection(asSentText(url), {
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

  protected createAudioMessage(chunk: string): RawRecord {
    return { user_audio_chunk: chunk };
  }

  protected isUserTurn({ type }: RawRecord): boolean {
    return type === 'user_message';
  }

  /**
   * Within an answer, silence is only assumed after the delay, and new audio cancels it. Clearing
   * the old timer first means that at most one is pending.
   */
  protected onPlaybackIdle(): void {
    clearTimeout(this.silenceTimer);
    if (this.isAnswering)
      this.silenceTimer = setTimeout(() => this.finishSpeaking(), SILENCE_DELAY_MS);
    else this.finishSpeaking();
  }

  protected onConnectionLost(code: number): void {
    if (this.isReady) this.endWithReason('connection_lost');
    else this.failBeforeStart(code);
  }

  /**
   * Without this, a pending timer could still report the end of speech after the connection has
   * closed.
   */
  protected override closeConnection(): void {
    clearTimeout(this.silenceTimer);
    super.closeConnection();
  }

  protected handleMessage(message: RawRecord): void {
    const type = asSentText(message.type);
    // The payload usually has the name of the type plus "_event", for example "audio_event". User
    // transcripts and tool calls use other keys, so their cases read the message itself.
    const event = asRecord(message[`${type}_event`]);
    switch (type) {
      case 'conversation_initiation_metadata':
        this.confirmConnection();
        // A repeated metadata event must not start the audio a second time.
        if (!this.audio) void this.startAudio(pcmRateOf(event.agent_output_audio_format));
        break;
      case 'ping':
        this.sendNow({ type: 'pong', event_id: event.event_id });
        break;
      case 'audio':
        this.playEvent(event);
        break;
      case 'user_transcript':
        this.emitTranscript(
          asSentText(asRecord(message.user_transcription_event).user_transcript).trim(),
        );
        break;
      case 'agent_response':
        // The number grows with each user phrase, so the answer after phrase s0 gets the id a1.
        // Corrections keep this id.
        this.answerId = `a${this.phraseCount}`;
        this.emitResponse(event.agent_response);
        break;
      case 'agent_response_correction':
        this.emitResponse(event.corrected_agent_response);
        break;
      case 'agent_response_complete':
        this.isAnswering = false;
        // If sound is still playing, the agent goes on counting as speaking until the playback
        // ends.
        if (this.audio?.idle) this.onPlaybackIdle();
        break;
      case 'interruption':
        if (isNumber(event.event_id)) this.interruptedAt = event.event_id;
        // This has to happen before the idle handler runs, or the handler would wait for the
        // silence delay instead of finishing at once.
        this.isAnswering = false;
        this.audio?.flush();
        this.onPlaybackIdle();
        break;
      case 'client_tool_call':
        void this.answerToolCall(asRecord(message.client_tool_call));
        break;
    }
  }

  private playEvent({ audio_base_64, event_id }: RawRecord): void {
    const sound = asSentText(audio_base_64);
    // An event without a numeric id cannot be compared and is played.
    const isInterrupted = isNumber(event_id) && event_id <= this.interruptedAt;
    if (sound === '' || !this.audio || isInterrupted) return;
    clearTimeout(this.silenceTimer);
    this.isAnswering = true;
    this.playSpeech(sound);
  }

  private emitTranscript(text: string): void {
    if (text === '') return;
    const phrase = { segmentId: `s${this.phraseCount}`, text, final: true };
    this.phraseCount += 1;
    this.options.callbacks.onUserTranscript(phrase);
  }

  private emitResponse(answer: unknown): void {
    const text = asSentText(answer).trim();
    if (text === '' || this.answerId === null) return;
    this.options.callbacks.onAgentResponseDelta({ segmentId: this.answerId, text });
  }

  /**
   * A rejected tool run becomes an error result, so the agent gets a reply with its own call id
   * instead of waiting for one.
   */
  private async answerToolCall({ tool_call_id, tool_name, parameters }: RawRecord): Promise<void> {
    const { result, isError } = await this.runTool(
      asSentText(tool_name),
      parameters,
      asSentText(tool_call_id),
    ).catch(() => ({ result: 'The request failed.', isError: true }));
    this.post({ type: 'client_tool_result', tool_call_id, result, is_error: isError });
  }
}
