import { setTimeout as wait } from 'node:timers/promises';
import { newId } from '../../base/ids';
import type { Turn, TurnOutcome } from '../../bot/turn/turn';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { requireSpeechWithinCaps } from '../models/spendCaps';
import { requireUrlAccess } from '../networkAccess';
import { CallRelay } from './callRelay';
import { recordCallUsage } from './callUsage';
import { LiveCallSocket } from './liveCallSocket';
import { findLiveService, joinCall, leaveCall } from './liveService';
import { createSpeakerSettings } from './speakerSettings';
import { openAgentSession } from './voiceAgents';

export interface CallTarget {
  botId: string;
  threadId: string;
}

export interface LiveCallRecord extends CallTarget {
  callId: string;
  startedAt: number;
}

/** The engine's own connection to a call. */
interface CallConnection {
  readAloud(answer: string): void;
  /** Whether the next answer belongs to a request from the call. */
  isAwaiting?: boolean;
  /** Reads an answer aloud if requests from the call have waited for it. Returns whether it did. */
  answerRequests?(turn: Turn, answer: TurnOutcome, unread: readonly MessageRecord[]): boolean;
  close(): void;
}

interface ActiveCall extends LiveCallRecord {
  connection: CallConnection | null;
  /** Aborted when the call ends. */
  ending: AbortController;
  /** Tells the service that the call is over. */
  hangUp?: () => void;
}

/** No service keeps a call open for longer. */
const MAX_CALL_MS = 60 * 60_000;
const MINUTE = 60_000;
/** The page cancels its request after 25 seconds. */
const LONG_POLL_MS = 20_000;
const MAX_ENDED_CALLS = 1000;

/**
 * The active calls. Each account has at most one, because a person speaks with one bot at a time.
 */
export class LiveCalls {
  private readonly activeCalls = new Map<string, ActiveCall>();
  /** The last calls that have ended. Any other unknown call is older than this process. */
  private readonly endedCalls = new Set<string>();

  findCall({ accountId, clock }: Workspace): LiveCallRecord | null {
    const call = this.activeCalls.get(accountId);
    if (!call || clock.now() - call.startedAt > MAX_CALL_MS) return null;
    const { callId, botId, threadId, startedAt } = call;
    return { callId, botId, threadId, startedAt };
  }

  /**
   * Passes the WebRTC offer of the page to the voice service and returns the answer of the
   * service.
   */
  async start(w: Workspace, target: CallTarget, offer: string) {
    const service = findLiveService(w, target.botId);
    if (service.isBilled) requireSpeechWithinCaps(w, target.botId);
    await requireUrlAccess(w, { url: service.url });
    const speaker = createSpeakerSettings(w, target.botId, target.threadId);
    const { sdp, remoteId } = await joinCall(service, offer, speaker);
    const call = this.addCall(w, target);
    if (remoteId) {
      // If this fails, the service ends the call by itself as soon as the page disconnects.
      call.hangUp = () => void leaveCall(service, remoteId).catch(() => {});
      call.connection = new LiveCallSocket(service, remoteId, {
        ...this.createListener(w, call),
        onEvent: (event) => recordCallUsage(w, call, service, event),
      });
    }
    return { callId: call.callId, sdp };
  }

  /** Returns what the page needs to connect to a voice agent directly. */
  async startRelayed(w: Workspace, target: CallTarget) {
    const { type, session } = await openAgentSession(w, target);
    const call = this.addCall(w, target);
    const relay = new CallRelay(w, call, this.createListener(w, call));
    call.connection = relay;
    const { sessionId: session_id, token: relayToken } = relay;
    return { callId: call.callId, type, relayToken, session: { ...session, session_id } };
  }

  /** Returns the relay of an active call, or null if the call is over. */
  findRelay({ accountId }: Workspace, sessionId: string): CallRelay | null {
    const connection = this.activeCalls.get(accountId)?.connection;
    return connection instanceof CallRelay && connection.sessionId === sessionId
      ? connection
      : null;
  }

  /** Returns false for an unknown call, which was lost when the engine restarted. */
  hasEnded(callId: string): boolean {
    return this.endedCalls.has(callId);
  }

  /**
   * Waits for the end of a call (long polling), and returns whether it has ended. The page then
   * closes its microphone, because the service may not end the call. After a restart of the
   * engine, the call continues, and this request makes it known again.
   */
  async waitForEnd(w: Workspace, record: LiveCallRecord): Promise<boolean> {
    const { callId, startedAt } = record;
    const isUnknown = !this.activeCalls.has(w.accountId) && !this.hasEnded(callId);
    const call = isUnknown
      ? this.addCall(w, record, callId, startedAt)
      : this.activeCalls.get(w.accountId);
    if (call?.callId !== callId) return true;
    const { signal } = call.ending;
    await wait(LONG_POLL_MS, undefined, { signal, ref: false }).catch(() => {});
    return signal.aborted;
  }

  /**
   * Ends the call with this ID, or any active call if no ID is given. Does nothing if the call is
   * already over.
   */
  end({ accountId }: Workspace, callId?: string): void {
    const call = this.activeCalls.get(accountId);
    const endedId = callId ?? call?.callId;
    // After a restart, another window may end a call before its own page has made it known again.
    if (endedId !== undefined) this.noteEnd(endedId);
    if (!call || call.callId !== endedId) return;
    this.activeCalls.delete(accountId);
    call.ending.abort();
    call.connection?.close();
    call.hangUp?.();
  }

  /**
   * Reads an answer aloud if it belongs to a request from the call, or if the user wants to hear
   * the answers to typed messages too. `unread` are the messages that the turn has yet to answer.
   */
  readAloud(turn: Turn, answer: TurnOutcome, unread: readonly MessageRecord[] = []): void {
    const { w, threadId } = turn;
    const call = this.activeCalls.get(w.accountId);
    if (call?.threadId !== threadId || !call.connection) return;
    const { connection } = call;
    try {
      if (connection.answerRequests?.(turn, answer, unread) || answer.state !== 'done') return;
      const isWanted =
        connection.isAwaiting || readConfigGroup(w, 'live').readTypedReplies === true;
      if (isWanted) connection.readAloud(answer.text);
    } catch (error) {
      // The turn has to go on, for example when its thread was just deleted.
      console.error(error);
    }
  }

  close(): void {
    for (const { connection } of this.activeCalls.values()) connection?.close();
    this.activeCalls.clear();
  }

  private addCall(
    w: Workspace,
    { botId, threadId }: CallTarget,
    callId = newId(),
    startedAt = w.clock.now(),
  ): ActiveCall {
    this.end(w);
    const target = { callId, botId, threadId, startedAt };
    const call = { ...target, connection: null, ending: new AbortController() };
    this.activeCalls.set(w.accountId, call);
    return call;
  }

  private noteEnd(callId: string): void {
    this.endedCalls.add(callId);
    const [oldest] = this.endedCalls;
    if (oldest && this.endedCalls.size > MAX_ENDED_CALLS) this.endedCalls.delete(oldest);
  }

  private createListener(w: Workspace, { callId }: ActiveCall) {
    const end = () => this.end(w, callId);
    const idleMs = Number(readConfigGroup(w, 'live').idleMinutes ?? 5) * MINUTE;
    return { idleMs, onSilence: end, onEnd: end };
  }
}
