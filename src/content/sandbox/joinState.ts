import { canvasStateOp, readState, type StateRequest, type StateResult } from './stateStore';

/** Somebody who types may change with each letter what is kept. */
const PAUSE_MS = 200;

interface JoinedFrame {
  stateKey: string;
  hearChange(): void;
}

const frames = new Set<JoinedFrame>();

export type JoinedState = ReturnType<typeof joinState>;

/**
 * Joins a frame to the others whose app keeps its state under the same key, until it leaves. An app reads
 * once what it keeps and later writes all of it, so after the user has changed it in another frame
 * this one is outdated until it has opened anew.
 */
export function joinState(stateKey: string, openAnew: () => void) {
  let timer = 0;
  const frame: JoinedFrame = {
    stateKey,
    hearChange() {
      window.clearTimeout(timer);
      timer = window.setTimeout(() => {
        timer = 0;
        openAnew();
      }, PAUSE_MS);
    },
  };
  frames.add(frame);
  return {
    read: () => readState(stateKey),
    isOutdated: () => timer !== 0,
    /** What an app does by itself at its start each of its frames does, and the others need not hear of it. */
    run(request: StateRequest, isByHand: boolean): StateResult {
      const isChange = request.op === 'set' || request.op === 'clear';
      // It would bring back what was there before.
      if (isChange && timer !== 0) return { ok: true, value: null };
      const result = canvasStateOp(stateKey, request);
      if (result.ok && isChange && isByHand) {
        for (const one of frames) if (one !== frame && one.stateKey === stateKey) one.hearChange();
      }
      return result;
    },
    leave(): void {
      window.clearTimeout(timer);
      frames.delete(frame);
    },
  };
}
