import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { needReachableIn } from '../neighbours';
import { LiveLine } from './liveLine';
import { findLiveService, joinCall, leaveCall } from './liveService';
import { describeSpeaker } from './liveWords';
import { openAgent } from './relayAgents';
import { RelayLine } from './relayLine';

export interface CallTarget {
  botId: string;
  threadId: string;
}

export interface LiveCallRecord extends CallTarget {
  callId: string;
  startedAt: number;
}

/** The engine's own part in a call. */
interface CallLine {
  /** Has an answer of the bot read out. */
  say(answer: string): void;
  /** Whether the next answer belongs to what was asked in the call. */
  isAwaiting?: boolean;
  close(): void;
}

interface HeldCall extends LiveCallRecord {
  line: CallLine | null;
  /** Lets the service know that the call is over. */
  leave?: () => void;
}

/** No service holds a call for longer. */
const LONGEST = 60 * 60_000;
const MINUTE = 60_000;

/** The calls that run: one for each account, since a person speaks with one bot at a time. */
export class LiveCalls {
  private readonly held = new Map<string, HeldCall>();

  of({ accountId, clock }: Workspace): LiveCallRecord | null {
    const call = this.held.get(accountId);
    if (!call || clock.now() - call.startedAt > LONGEST) return null;
    const { callId, botId, threadId, startedAt } = call;
    return { callId, botId, threadId, startedAt };
  }

  /** Connects the page that has made the offer with the service; gives the service's answer. */
  async begin(w: Workspace, target: CallTarget, offer: string) {
    const service = findLiveService(w, target.botId);
    await needReachableIn(w, { url: service.url });
    const part = describeSpeaker(w, target.botId, target.threadId);
    const { sdp, remoteId } = await joinCall(service, offer, part);
    const call = this.hold(w, target);
    if (remoteId) {
      // It also ends by itself once the page has gone.
      call.leave = () => void leaveCall(service, remoteId).catch(() => {});
      call.line = new LiveLine(service, remoteId, this.listenerOf(w, call));
    }
    return { callId: call.callId, sdp };
  }

  /** Gives the page what it needs to speak with a voice agent itself. */
  async beginRelayed(w: Workspace, target: CallTarget) {
    const { type, session } = await openAgent(w, target);
    const call = this.hold(w, target);
    const line = new RelayLine(w, target, this.listenerOf(w, call));
    call.line = line;
    const { sessionId: session_id, token: relayToken } = line;
    return { callId: call.callId, type, relayToken, session: { ...session, session_id } };
  }

  /** The engine's part in a relayed call that still runs. */
  findRelay({ accountId }: Workspace, sessionId: string): RelayLine | null {
    const line = this.held.get(accountId)?.line;
    return line instanceof RelayLine && line.sessionId === sessionId ? line : null;
  }

  /** Ends the call with this id, or whichever runs. One that is over already stays so. */
  end({ accountId }: Workspace, callId?: string): void {
    const call = this.held.get(accountId);
    if (!call || (callId !== undefined && call.callId !== callId)) return;
    this.held.delete(accountId);
    call.line?.close();
    call.leave?.();
  }

  /** Speaks the answer to a message that was typed during a call, where the user wants that. */
  readAloud(w: Workspace, threadId: string, answer: string): void {
    const call = this.held.get(w.accountId);
    if (call?.threadId !== threadId) return;
    const isWanted = call.line?.isAwaiting || readGroup(w, 'live').readTypedReplies === true;
    if (isWanted) call.line?.say(answer);
  }

  close(): void {
    for (const { line } of this.held.values()) line?.close();
    this.held.clear();
  }

  private hold(w: Workspace, target: CallTarget): HeldCall {
    this.end(w);
    const call = { callId: newId(), ...target, startedAt: w.clock.now(), line: null };
    this.held.set(w.accountId, call);
    return call;
  }

  private listenerOf(w: Workspace, { callId }: HeldCall) {
    const end = () => this.end(w, callId);
    const idleMs = Number(readGroup(w, 'live').idleMinutes ?? 5) * MINUTE;
    return { idleMs, onSilence: end, onOver: end };
  }
}
