import { AGENT_TAG } from '../../../engine/agentTag';
import type { RelayStep, RelayTransport } from '../../../engine/endpoints/live';
import { asRecord, asSentText } from '../../../engine/records/coerce';
import { cutText } from '../../../engine/shortenText';
import type { CallSound, RelayCallHooks } from '../callTypes';
import { Delegations } from './Delegations';
import { delay, RelayEventQueue } from './RelayEventQueue';
import type { VoiceAgentOptions, VoiceAgentSession } from './voiceAgent';

export type StartAgent = (options: VoiceAgentOptions) => Promise<VoiceAgentSession>;

export interface SessionHooks extends RelayCallHooks {
  /** Sends a request to the relay endpoint of the engine. */
  request(fields: object): Promise<RelayStep>;
  /** Reads a text aloud if the agent only transcribes. */
  speak?(text: string): void;
}

const MAX_TRANSCRIPT_LENGTH = 2000;
/**
 * Texts from the engine are held back until the user has finished speaking, but not longer than
 * this.
 */
const MAX_HOLD_MS = 8000;
const MAX_FAILURES = 5;

const sanitizeReason = (reason: string): string => (/^[a-z_]{0,40}$/.test(reason) ? reason : '');

/**
 * Connects the voice agent, which talks to the user, with the engine, whose bot does the work. It
 * reports the events of the call to the engine, and passes the engine's texts to the agent.
 */
export class RelayCallSession implements CallSound {
  private readonly startedAt = Date.now();
  private readonly eventQueue: RelayEventQueue;
  private readonly delegations = new Delegations();
  private agent: VoiceAgentSession | null = null;
  private isClosed = false;
  private hasEnded = false;
  private isMuted = false;
  /** The start times of the phrases that are not complete yet. */
  private readonly phraseStarts = new Map<string, number>();
  private speakingSince: number | null = null;
  private utteranceCount = 0;
  private heldSpeech: string[] = [];
  /** The number of commands of the engine that have arrived. */
  private receivedCommands = 0;
  private unfinishedPhrase = '';
  private holdTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly transport: RelayTransport,
    private readonly hooks: SessionHooks,
    private readonly startAgent: StartAgent,
  ) {
    this.eventQueue = new RelayEventQueue(
      (batch) => this.requestRelay(batch),
      (answer) => this.runCommands(answer),
    );
  }

  /** Throws if the agent does not accept the call. Nothing stays open then. */
  async start(): Promise<void> {
    const agent = await this.startAgent({
      sessionToken: this.transport.session,
      earsOnly: this.transport.verbatim === true,
      clientTools: { delegate: (_, { callId }) => this.delegate(callId) },
      callbacks: {
        onConnect: () => {
          this.queueEvent('connected');
          this.hooks.onConnect();
        },
        onDisconnect: ({ reason }) => {
          if (this.isClosed) return;
          this.queueEvent('ended', { reason: sanitizeReason(reason) });
          this.reportEnd(reason);
        },
        onModeChange: (mode) => this.updateSpeaking(mode === 'speaking'),
        onUserTranscript: (phrase) => this.handleTranscript(phrase),
        onAgentResponseDelta: ({ text }) => this.hooks.onAgentText(text),
        onNotice: (text) => this.hooks.onNotice(text),
      },
    });
    if (this.isClosed) return agent.end();
    this.agent = agent;
    void this.poll();
  }

  setMuted(isMuted: boolean): void {
    this.isMuted = isMuted;
    this.agent?.setMicMuted(isMuted);
  }

  /**
   * Called while answers are read aloud. It mutes the microphone, so that the agent does not take
   * them for the user's words.
   */
  voiceSpeaking(isSpeaking: boolean): void {
    this.agent?.setMicMuted(isSpeaking || this.isMuted);
    this.updateSpeaking(isSpeaking);
  }

  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    clearTimeout(this.holdTimer);
    this.eventQueue.close();
    this.delegations.close();
    this.agent?.end();
  }

  private now(): number {
    return Math.max(0, Date.now() - this.startedAt);
  }

  private queueEvent(type: string, fields: object = {}): void {
    if (!this.isClosed) this.eventQueue.add({ type, ...fields });
  }

  private requestRelay(fields: object): Promise<RelayStep> {
    const { session, relayToken: token } = this.transport;
    const received = this.receivedCommands;
    return this.hooks.request({ sessionId: session.session_id, token, received, ...fields });
  }

  private async poll(): Promise<void> {
    for (let failures = 0; !this.isClosed; ) {
      try {
        const response = await this.requestRelay({ wait: true });
        failures = 0;
        this.runCommands(response);
        if (response.closed) this.endByEngine();
      } catch {
        failures += 1;
        if (failures === MAX_FAILURES) this.endByEngine('relay_unavailable');
        else await delay(failures * 1000);
      }
    }
  }

  /**
   * Ends the call, because the agent must not continue to listen when the engine no longer
   * controls it.
   */
  private endByEngine(reason = 'closed'): void {
    if (this.isClosed) return;
    this.close();
    this.reportEnd(reason);
  }

  private reportEnd(reason: string): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    const phrases = [...this.eventQueue.getUnsentPhrases(), this.unfinishedPhrase].filter(Boolean);
    // After "closed", the user has hung up elsewhere or has been silent for long.
    this.hooks.onEnd(reason, reason === 'closed' ? '' : phrases.join('\n'));
  }

  /** The engine repeats a command until the page has confirmed it. */
  private takeNewCommands({ commands, next }: RelayStep): readonly unknown[] {
    if (next === undefined) return commands;
    const known = this.receivedCommands - (next - commands.length);
    this.receivedCommands = Math.max(this.receivedCommands, next);
    return commands.slice(Math.max(0, known));
  }

  private runCommands(response: RelayStep): void {
    if (response.reason) {
      this.endByEngine(response.reason);
      return;
    }
    for (const command of this.takeNewCommands(response).map(asRecord)) {
      if (this.isClosed) return;
      const { type, kind, delegationId } = command;
      const content = asSentText(command.content);
      if (type === 'close') this.endByEngine();
      else if (this.transport.verbatim) {
        if (kind === 'speech') this.hooks.speak?.(content);
      } else if (this.delegations.resolveRequest(delegationId, content)) continue;
      else if (kind === 'thinking') this.sendToAgent(content, false);
      else if (this.holdTimer !== undefined) this.heldSpeech.push(content);
      else this.sendToAgent(content, true);
    }
  }

  private sendToAgent(text: string, isSpoken: boolean): void {
    this.agent?.sendUserMessage(`${AGENT_TAG} ${text}`, { audio: isSpoken });
  }

  private handleTranscript({
    segmentId,
    text,
    final,
  }: {
    segmentId: string;
    text: string;
    final: boolean;
  }) {
    const startMs = this.phraseStarts.get(segmentId) ?? this.now();
    this.phraseStarts.set(segmentId, startMs);
    this.hooks.onUserText(text);
    const transcript = cutText(text.trim(), MAX_TRANSCRIPT_LENGTH);
    this.unfinishedPhrase = final ? '' : transcript;
    const isTranscriptionOnly = this.transport.verbatim === true;
    if (!final) {
      if (!isTranscriptionOnly && transcript)
        this.holdTimer ??= setTimeout(this.releaseSpeech, MAX_HOLD_MS);
      return;
    }
    this.releaseSpeech();
    this.phraseStarts.delete(segmentId);
    if (!transcript) return;
    this.queueEvent('heard', { text: transcript, startMs, endMs: Math.max(startMs, this.now()) });
    if (!isTranscriptionOnly) return;
    this.utteranceCount += 1;
    this.queueEvent('delegate', { id: `utterance-${this.utteranceCount}`, atMs: this.now() });
  }

  private readonly releaseSpeech = (): void => {
    clearTimeout(this.holdTimer);
    this.holdTimer = undefined;
    for (const text of this.heldSpeech.splice(0)) this.sendToAgent(text, true);
  };

  private updateSpeaking(isSpeaking: boolean): void {
    if (isSpeaking) {
      this.speakingSince ??= this.now();
      return;
    }
    if (this.speakingSince === null) return;
    this.queueEvent('spoke', { startMs: this.speakingSince, endMs: this.now() });
    this.speakingSince = null;
  }

  /** Passes the user's request to the bot, and resolves to the text for the agent. */
  private delegate(callId: string): Promise<string> {
    const id = callId.replace(/[^\w.:-]/g, '').slice(0, 120) || `d${Date.now()}`;
    const answer = this.delegations.waitForResult(id);
    this.queueEvent('delegate', { id, atMs: this.now() });
    return answer;
  }
}
