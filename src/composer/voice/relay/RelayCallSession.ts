import { AGENT_TAG } from '../../../engine/agentTag';
import type { RelayStep, RelayTransport } from '../../../engine/endpoints/live';
import { asRecord, asSentText, cutText } from '../../../engine/records/coerce';
import type { CallSound, RelayCallHooks } from '../callTypes';
import type { VoiceAgentOptions, VoiceAgentSession } from './agent';
import { Delegations } from './Delegations';
import { RelayOutbox, wait } from './RelayOutbox';

export type StartAgent = (options: VoiceAgentOptions) => Promise<VoiceAgentSession>;

export interface SessionHooks extends RelayCallHooks {
  /** Asks the engine's relay. */
  request(fields: object): Promise<RelayStep>;
  /** Says what the agent itself has no voice for. */
  speak?(text: string): void;
}

const MOST_HEARD = 2000;
/** The engine's words wait for the end of what the user says, but no longer than this. */
const LONGEST_HOLD_MS = 8000;
const MOST_FAILURES = 5;

const plainReason = (reason: string): string => (/^[a-z_]{0,40}$/.test(reason) ? reason : '');

/**
 * Stands between the voice agent, which speaks with the user, and the engine, whose bot does the
 * work: it tells the engine what happens in the call, and the agent what the engine wants said.
 */
export class RelayCallSession implements CallSound {
  private readonly startedAt = Date.now();
  private readonly outbox: RelayOutbox;
  private readonly delegations = new Delegations();
  private agent: VoiceAgentSession | null = null;
  private isClosed = false;
  private hasEnded = false;
  private isMuted = false;
  /** When each phrase began that is not over yet. */
  private readonly phraseStarts = new Map<string, number>();
  private spokeFrom: number | null = null;
  private utterances = 0;
  private heldSpeech: string[] = [];
  private holdTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly transport: RelayTransport,
    private readonly hooks: SessionHooks,
    private readonly startAgent: StartAgent,
  ) {
    this.outbox = new RelayOutbox(
      (batch) => this.ask(batch),
      (answer) => this.apply(answer),
    );
  }

  /** Fails when the agent does not take the call; nothing is left open then. */
  async start(): Promise<void> {
    const agent = await this.startAgent({
      sessionToken: this.transport.session,
      earsOnly: this.transport.verbatim === true,
      clientTools: { delegate: (_, { callId }) => this.delegate(callId) },
      callbacks: {
        onConnect: () => {
          this.relay('connected');
          this.hooks.connected();
        },
        onDisconnect: ({ reason }) => {
          if (this.isClosed) return;
          this.relay('ended', { reason: plainReason(reason) });
          this.reportEnd(reason);
        },
        onModeChange: (mode) => this.noteMode(mode === 'speaking'),
        onUserTranscript: (phrase) => this.hear(phrase),
        onAgentResponseDelta: ({ text }) => this.hooks.said(text),
        onNotice: (text) => this.hooks.notice(text),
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

  /** For whoever speaks in the agent's place: it must not take that for words of the user. */
  voiceSpeaking(isSpeaking: boolean): void {
    this.agent?.setMicMuted(isSpeaking || this.isMuted);
    this.noteMode(isSpeaking);
  }

  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    clearTimeout(this.holdTimer);
    this.outbox.close();
    this.delegations.close();
    this.agent?.end();
  }

  private now(): number {
    return Math.max(0, Date.now() - this.startedAt);
  }

  private relay(type: string, fields: object = {}): void {
    if (!this.isClosed) this.outbox.add({ type, ...fields });
  }

  private ask(fields: object): Promise<RelayStep> {
    const { session, relayToken: token } = this.transport;
    return this.hooks.request({ sessionId: session.session_id, token, ...fields });
  }

  private async poll(): Promise<void> {
    for (let failures = 0; !this.isClosed; ) {
      try {
        const answer = await this.ask({ wait: true });
        failures = 0;
        this.apply(answer);
        if (answer.closed) this.endByEngine();
      } catch {
        failures += 1;
        if (failures === MOST_FAILURES) this.endByEngine('relay_unavailable');
        else await wait(failures * 1000);
      }
    }
  }

  /** Nobody steers the agent any more, so it must not go on listening. */
  private endByEngine(reason = 'closed'): void {
    if (this.isClosed) return;
    this.close();
    this.reportEnd(reason);
  }

  private reportEnd(reason: string): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    this.hooks.ended(reason);
  }

  private apply({ commands }: RelayStep): void {
    for (const command of commands.map(asRecord)) {
      if (this.isClosed) return;
      const { type, kind, delegationId } = command;
      const content = asSentText(command.content);
      if (type === 'close') this.endByEngine();
      else if (this.transport.verbatim) {
        if (kind === 'speech') this.hooks.speak?.(content);
      } else if (this.delegations.answer(delegationId, content)) continue;
      else if (kind === 'thinking') this.tellAgent(content, false);
      else if (this.holdTimer !== undefined) this.heldSpeech.push(content);
      else this.tellAgent(content, true);
    }
  }

  private tellAgent(text: string, isAloud: boolean): void {
    this.agent?.sendUserMessage(`${AGENT_TAG} ${text}`, { audio: isAloud });
  }

  private hear({ segmentId, text, final }: { segmentId: string; text: string; final: boolean }) {
    const startMs = this.phraseStarts.get(segmentId) ?? this.now();
    this.phraseStarts.set(segmentId, startMs);
    this.hooks.heard(text);
    const words = cutText(text.trim(), MOST_HEARD);
    const isEarsOnly = this.transport.verbatim === true;
    if (!final) {
      if (!isEarsOnly && words) this.holdTimer ??= setTimeout(this.releaseSpeech, LONGEST_HOLD_MS);
      return;
    }
    this.releaseSpeech();
    this.phraseStarts.delete(segmentId);
    if (!words) return;
    this.relay('heard', { text: words, startMs, endMs: Math.max(startMs, this.now()) });
    if (!isEarsOnly) return;
    this.utterances += 1;
    this.relay('delegate', { id: `utterance-${this.utterances}`, atMs: this.now() });
  }

  private readonly releaseSpeech = (): void => {
    clearTimeout(this.holdTimer);
    this.holdTimer = undefined;
    for (const text of this.heldSpeech.splice(0)) this.tellAgent(text, true);
  };

  private noteMode(isSpeaking: boolean): void {
    if (isSpeaking) {
      this.spokeFrom ??= this.now();
      return;
    }
    if (this.spokeFrom === null) return;
    this.relay('spoke', { startMs: this.spokeFrom, endMs: this.now() });
    this.spokeFrom = null;
  }

  /** Hands the user's request to the bot, and gives the agent what it may say. */
  private delegate(callId: string): Promise<string> {
    const id = callId.replace(/[^\w.:-]/g, '').slice(0, 120) || `d${Date.now()}`;
    const answer = this.delegations.wait(id);
    this.relay('delegate', { id, atMs: this.now() });
    return answer;
  }
}
