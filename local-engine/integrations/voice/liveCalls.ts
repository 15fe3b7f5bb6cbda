import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { requireUrlAccess } from '../networkAccess';
import { CallRelay } from './callRelay';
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
  close(): void;
}

interface ActiveCall extends LiveCallRecord {
  connection: CallConnection | null;
  /** Tells the service that the call is over. */
  hangUp?: () => void;
}

/** No service keeps a call open for longer. */
const MAX_CALL_MS = 60 * 60_000;
const MINUTE = 60_000;

/**
 * The active calls. Each account has at most one, because a person speaks with one bot at a time.
 */
export class LiveCalls {
  private readonly activeCalls = new Map<string, ActiveCall>();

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
    await requireUrlAccess(w, { url: service.url });
    const speaker = createSpeakerSettings(w, target.botId, target.threadId);
    const { sdp, remoteId } = await joinCall(service, offer, speaker);
    const call = this.addCall(w, target);
    if (remoteId) {
      // If this fails, the service ends the call by itself as soon as the page disconnects.
      call.hangUp = () => void leaveCall(service, remoteId).catch(() => {});
      call.connection = new LiveCallSocket(service, remoteId, this.createListener(w, call));
    }
    return { callId: call.callId, sdp };
  }

  /** Returns what the page needs to connect to a voice agent directly. */
  async startRelayed(w: Workspace, target: CallTarget) {
    const { type, session } = await openAgentSession(w, target);
    const call = this.addCall(w, target);
    const relay = new CallRelay(w, target, this.createListener(w, call));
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

  /**
   * Ends the call with this ID, or any active call if no ID is given. Does nothing if the call is
   * already over.
   */
  end({ accountId }: Workspace, callId?: string): void {
    const call = this.activeCalls.get(accountId);
    if (!call || (callId !== undefined && call.callId !== callId)) return;
    this.activeCalls.delete(accountId);
    call.connection?.close();
    call.hangUp?.();
  }

  /**
   * Reads an answer aloud if it belongs to a request from the call, or if the user wants to hear
   * the answers to typed messages too.
   */
  readAloud(w: Workspace, threadId: string, answer: string): void {
    const call = this.activeCalls.get(w.accountId);
    if (call?.threadId !== threadId) return;
    const isWanted =
      call.connection?.isAwaiting || readConfigGroup(w, 'live').readTypedReplies === true;
    if (isWanted) call.connection?.readAloud(answer);
  }

  close(): void {
    for (const { connection } of this.activeCalls.values()) connection?.close();
    this.activeCalls.clear();
  }

  private addCall(w: Workspace, target: CallTarget): ActiveCall {
    this.end(w);
    const call = { callId: newId(), ...target, startedAt: w.clock.now(), connection: null };
    this.activeCalls.set(w.accountId, call);
    return call;
  }

  private createListener(w: Workspace, { callId }: ActiveCall) {
    const end = () => this.end(w, callId);
    const idleMs = Number(readConfigGroup(w, 'live').idleMinutes ?? 5) * MINUTE;
    return { idleMs, onSilence: end, onEnd: end };
  }
}
