import { useEffect, useRef, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { DemoSession } from '../../engine/records/demoSession';
import { getRefCreator } from '../../shell/device/sharingLinks';
import { localizeExamples } from '../catalogTexts';
import { useCooldown } from '../useCooldown';
import { saveDemoClaim } from './demoClaims';
import { demoLimitInfo } from './demoLimits';
import { applyDemoEvent, askDemo, endDemoTurn, freshDemo, isUnanswered } from './demoState';
import { newDemoRequestId, streamDemoTurn } from './demoStream';
import type { Listing } from './listing';

const MOST_STARTERS = 3;

/** A free conversation with the bot of a listing, for as long as the component stands. */
export function useDemo({ id, slug, refCreator, demoMessages, useCases }: Listing) {
  const [session, setSession] = useState<DemoSession | null>(null);
  const [state, setState] = useState(() => freshDemo(demoMessages));
  const [draft, setDraft] = useState('');
  const [isCooling, cool] = useCooldown();
  const turn = useRef<AbortController | null>(null);
  /** A message that may have arrived, though no answer did. */
  const unheard = useRef<{ text: string; requestId: string } | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another language begins no other demo
  useEffect(() => {
    let isCurrent = true;
    setSession(null);
    setState(freshDemo(demoMessages));
    SharingApi.demoSession(id, refCreator ?? getRefCreator()).then(
      (opened) => {
        if (!isCurrent) return;
        const { claimToken, mostTurns, usedTurns, messages } = opened;
        saveDemoClaim(id, { demo_session_id: opened.id, claim_token: claimToken, slug });
        const most = mostTurns ?? demoMessages;
        setSession(opened);
        setState({ ...freshDemo(most), left: Math.max(0, most - usedTurns), messages });
      },
      (failure) => {
        if (isCurrent) setState({ ...freshDemo(demoMessages), error: demoLimitInfo(failure) });
      },
    );
    return () => {
      isCurrent = false;
      turn.current?.abort();
    };
  }, [id, slug, refCreator]);

  async function send(words: string): Promise<void> {
    const text = words.trim();
    if (!session || !text || state.isSending || state.left === 0 || isCooling) return;
    const own = new AbortController();
    turn.current = own;
    let now = askDemo(state, text);
    const show = (next: typeof state) => {
      if (own.signal.aborted) return;
      now = next;
      setState(next);
    };
    setDraft('');
    show(now);
    const requestId =
      unheard.current?.text === text ? unheard.current.requestId : newDemoRequestId();
    const isHeard = await streamDemoTurn(
      { demoId: session.id, requestId, message: text },
      (event) => show(applyDemoEvent(now, event)),
      own.signal,
    );
    unheard.current = isHeard ? null : { text, requestId };
    show(endDemoTurn(now));
    if (now.error?.action === 'cooldown') cool();
    // What was not heard need not be typed again.
    if (isUnanswered(now)) setDraft((typed) => typed || text);
  }

  const starters = localizeExamples(session?.starters ?? []);
  return {
    ...state,
    isOpen: session !== null,
    starters: (starters.length > 0 ? starters : useCases).slice(0, MOST_STARTERS),
    isCooling,
    draft,
    setDraft,
    send,
    clearError: () => setState((before) => ({ ...before, error: null })),
  };
}

export type Demo = ReturnType<typeof useDemo>;
