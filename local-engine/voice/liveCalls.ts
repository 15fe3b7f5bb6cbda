import type { Workspace } from '../context';
import { newId } from '../ids';
import { readGroup } from '../workspace/config';
import { LiveLine } from './liveLine';
import { findLiveService, joinCall, type LiveService, leaveCall } from './liveService';
import { describeSpeaker } from './liveWords';

export interface LiveCallRecord {
  callId: string;
  botId: string;
  threadId: string;
  startedAt: number;
}

interface HeldCall extends LiveCallRecord {
  service: LiveService;
  remoteId: string | null;
  line: LiveLine | null;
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
  async begin(w: Workspace, { botId, threadId }: { botId: string; threadId: string }, sdp: string) {
    const service = findLiveService(w, botId);
    const joined = await joinCall(service, sdp, describeSpeaker(w, botId, threadId));
    this.end(w);
    const { remoteId } = joined;
    const call: HeldCall = {
      callId: newId(),
      botId,
      threadId,
      startedAt: w.clock.now(),
      service,
      remoteId,
      line: null,
    };
    this.held.set(w.accountId, call);
    if (remoteId) {
      call.line = new LiveLine(service, remoteId, {
        idleMs: Number(readGroup(w, 'live').idleMinutes ?? 5) * MINUTE,
        onSilence: () => this.end(w, call.callId),
        onOver: () => this.end(w, call.callId),
      });
    }
    return { callId: call.callId, sdp: joined.sdp };
  }

  /** Ends the call with this id, or whichever runs. One that is over already stays so. */
  end({ accountId }: Workspace, callId?: string): void {
    const call = this.held.get(accountId);
    if (!call || (callId !== undefined && call.callId !== callId)) return;
    this.held.delete(accountId);
    call.line?.close();
    // It also ends by itself once the page has gone.
    if (call.remoteId) leaveCall(call.service, call.remoteId).catch(() => {});
  }

  /** Speaks the answer to a message that was typed during a call, where the user wants that. */
  readAloud(w: Workspace, threadId: string, answer: string): void {
    const call = this.held.get(w.accountId);
    if (call?.threadId !== threadId || readGroup(w, 'live').readTypedReplies !== true) return;
    call.line?.say(answer);
  }

  close(): void {
    for (const { line } of this.held.values()) line?.close();
    this.held.clear();
  }
}
