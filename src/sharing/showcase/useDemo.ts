/*
 * Opens a demo session for a listing and runs its questions through `ask`, whether they are new or
 * were still running when the session opened. Stream events update a local copy of the state,
 * which is then rendered. Another listing aborts the stream and opens another session. Request ids
 * let a question be repeated without counting as a new request.
 */
import { useEffect, useRef, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { DemoSession } from '../../engine/records/demoSession';
import { getRefCreator } from '../../shell/device/sharingLinks';
import { localizeExamples } from '../catalogTexts';
import { useCooldown } from '../useCooldown';
import { saveDemoClaim } from './demoClaims';
import { demoLimitInfo } from './demoLimits';
import {
  addQuestion,
  applyDemoEvent,
  createDemoState,
  type DemoState,
  finishDemoTurn,
  isUnanswered,
} from './demoState';
import { newDemoRequestId, streamDemoTurn } from './demoStream';
import type { Listing } from './listing';

const MAX_STARTERS = 3;

/** A free demo with the bot of a listing. It ends when the component unmounts. */
export function useDemo({ id, slug, refCreator, demoMessages, useCases }: Listing) {
  const [session, setSession] = useState<DemoSession | null>(null);
  const [state, setState] = useState(() => createDemoState(demoMessages));
  const [draft, setDraft] = useState('');
  const [isCooling, startCooldown] = useCooldown();
  // Controls the stream that started last, so that the cleanup of the effect can abort it.
  const turn = useRef<AbortController | null>(null);
  /**
   * The last message, if it is unknown whether it has arrived. Sending it again uses the same
   * request id.
   */
  const unconfirmed = useRef<{ text: string; requestId: string } | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another listing starts a new demo
  useEffect(() => {
    let isCurrent = true;
    setSession(null);
    setState(createDemoState(demoMessages));
    SharingApi.demoSession(id, refCreator ?? getRefCreator()).then(
      (opened) => {
        // The session may open after the listing has changed or the component has unmounted. Its
        // claim is then not saved either.
        if (!isCurrent) return;
        const { claimToken, mostTurns, usedTurns, messages, runningRequestId } = opened;
        saveDemoClaim(id, { demo_session_id: opened.id, claim_token: claimToken, slug });
        const maxMessages = mostTurns ?? demoMessages;
        // With `mostTurns` 10 and `usedTurns` 4, six questions are left. With 12 used, the result
        // is 0 and not -2. Without `mostTurns`, the limit of the listing applies.
        const openedState = {
          ...createDemoState(maxMessages),
          left: Math.max(0, maxMessages - usedTurns),
          messages,
        };
        setSession(opened);
        setState(openedState);
        const last = messages.at(-1);
        // A question at the end with a running request still awaits its answer. `openedState` is
        // passed along because `state` in this closure is from an earlier render.
        if (runningRequestId && last?.role === 'user')
          void ask(openedState, opened.id, last.text, runningRequestId);
      },
      (failure) => {
        if (isCurrent)
          setState({ ...createDemoState(demoMessages), error: demoLimitInfo(failure) });
      },
    );
    return () => {
      isCurrent = false;
      turn.current?.abort();
    };
  }, [id, slug, refCreator]);

  /** Sends a question and shows the answer. With the request id of an earlier one, only shows it. */
  async function ask(
    before: DemoState,
    demoId: string,
    text: string,
    requestId: string,
  ): Promise<void> {
    const controller = new AbortController();
    turn.current = controller;
    // The `state` of the closure does not change during the stream, so each event builds on this
    // variable instead.
    let current = addQuestion(before, text);
    const show = (next: DemoState) => {
      // Events that arrive after an abort must not overwrite the demo of the next listing.
      if (controller.signal.aborted) return;
      current = next;
      setState(next);
    };
    show(current);
    const isConfirmed = await streamDemoTurn(
      { demoId, requestId, message: text },
      (event) => show(applyDemoEvent(current, event)),
      controller.signal,
    );
    // Kept before the user can send again, so that `send` finds the request id.
    unconfirmed.current = isConfirmed ? null : { text, requestId };
    show(finishDemoTurn(current));
    if (current.error?.action === 'cooldown') startCooldown();
    // Puts an unanswered question back into the text field.
    if (isUnanswered(current)) setDraft((typed) => typed || text);
  }

  async function send(words: string): Promise<void> {
    const text = words.trim();
    // A session, some text, a remaining question and no running turn or cooldown are all required.
    if (!session || !text || state.isSending || state.left === 0 || isCooling) return;
    setDraft('');
    // Compares trimmed texts. An edited question is a new request and gets a new id.
    const requestId =
      unconfirmed.current?.text === text ? unconfirmed.current.requestId : newDemoRequestId();
    await ask(state, session.id, text, requestId);
  }

  // Empty until the session opens, so the use cases of the listing are shown meanwhile, and also
  // if the session has no starters.
  const starters = localizeExamples(session?.starters ?? []);
  return {
    ...state,
    isOpen: session !== null,
    starters: (starters.length > 0 ? starters : useCases).slice(0, MAX_STARTERS),
    isCooling,
    draft,
    setDraft,
    send,
    clearError: () => setState((before) => ({ ...before, error: null })),
  };
}

export type Demo = ReturnType<typeof useDemo>;
