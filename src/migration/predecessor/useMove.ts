/*
 * Leads the user from selecting Kova's bots through a review of their cards to the finished move.
 * A preview stores the selection and the document together; the card switches are laid over that
 * document to give the one that is moved. The move first makes the missing bots, then applies each
 * agent's own data to its bot. Agents that fail stay in the remaining list, so calling move again
 * takes up just those.
 */
import { useMemo, useRef, useState } from 'react';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { type CardSwitches, cardsOf, switchesOf } from '../hub/cardSwitches';
import type { CreatedBot, ReviewAgent, ReviewDocument } from '../service/types';
import { applyKovaImport, type KovaApplyResult, previewKovaImport } from './client';
import { createMissingBots } from './createMissingBots';
import { kovaFailureText } from './kovaFetch';
import type { KovaSelectionSnapshot } from './Selector';

/** A bot that has received what belongs to it. */
export interface AppliedBot {
  agent: ReviewAgent;
  bot: CreatedBot;
  result: KovaApplyResult;
}

type Step = 'select' | 'review' | 'done';

/**
 * Every card with an id gets an explicit true or false. With cards a and b and the switches { a:
 * true }, the result is { a: true, b: false }; cards with an empty id are left out.
 */
const togglesOf = ({ passport }: ReviewAgent, on: CardSwitches) =>
  Object.fromEntries(passport.cards.flatMap(({ id }) => (id ? [[id, on[id] === true]] : [])));

/** The way of Kova's bots into Tolva, step by step. */
export function useMove(onImported: () => void) {
  const { settingsStore } = useWorkspace();
  const { running, run, error, setError } = useAction(kovaFailureText);
  const [step, setStep] = useState<Step>('select');
  const [snapshot, setSnapshot] = useState<KovaSelectionSnapshot | null>(null);
  const [document, setDocument] = useState<ReviewDocument | null>(null);
  const [on, setOn] = useState<CardSwitches>({});
  const [applied, setApplied] = useState<AppliedBot[]>([]);
  /** Outlives failed attempts, so that no bot is made twice. */
  const created = useRef(new Map<string, CreatedBot>());

  /** With the switches of its cards as they stand now. */
  const chosen = useMemo(() => {
    if (!document) return null;
    const agents = document.agents.map((agent) => {
      const cards = agent.passport.cards.map((card) => ({
        ...card,
        enabled: on[card.id] === true,
      }));
      return { ...agent, passport: { ...agent.passport, cards } };
    });
    return { ...document, agents };
  }, [document, on]);

  const isApplied = ({ source_agent_id }: ReviewAgent) =>
    applied.some(({ agent }) => agent.source_agent_id === source_agent_id);
  const left = chosen?.agents.filter((agent) => !isApplied(agent)) ?? [];

  const preview = (wanted: KovaSelectionSnapshot) =>
    run('preview', async () => {
      const opened = await previewKovaImport(wanted);
      // State changes after the answer has come, so a failed preview keeps the earlier selection,
      // document and step.
      setSnapshot(wanted);
      setDocument(opened);
      setOn((before) => switchesOf(opened, before));
      setApplied([]);
      setStep('review');
    });

  return {
    step,
    snapshot,
    document: chosen,
    on,
    setOn,
    applied,
    left,
    skippedCards: cardsOf(chosen?.agents ?? []).filter(({ enabled }) => !enabled).length,
    running,
    error,
    preview,

    back() {
      setError(null);
      setStep('select');
    },

    // The engine has to build the document anew for this choice, so it goes through a whole
    // preview, which also empties the applied list.
    setTeamMemory: (includeTeamMemory: boolean) =>
      snapshot && preview({ ...snapshot, includeTeamMemory }),

    /** Gives every bot what is its own, one after the other; also those that failed before. */
    move: () =>
      run('move', async () => {
        if (!chosen || !snapshot) return;
        const known = new Map<string, CreatedBot>();
        for (const { id, name, already_imported_bot_id: here } of snapshot.found.bots) {
          if (here) known.set(id, { id: here, name });
        }
        // Runs after the snapshot's bots, so for the same agent a bot made here replaces the one
        // the snapshot names.
        for (const [id, bot] of created.current) known.set(id, bot);
        const made = await createMissingBots(chosen, known, settingsStore.importTeam);
        for (const [id, bot] of made) {
          // Stored before any data is applied. If applying fails, the next attempt finds the bot
          // here and does not ask for it again.
          created.current.set(id, bot);
          known.set(id, bot);
        }
        if (made.size > 0) onImported();
        // Starts with the successes of earlier attempts, so a retry adds to them.
        const done = [...applied];
        let failure: unknown = null;
        for (const agent of left) {
          const bot = known.get(agent.source_agent_id);
          if (!bot) continue;
          try {
            const result = await applyKovaImport({
              migrationId: chosen.migration_id,
              targetBotId: bot.id,
              sourceAgentId: agent.source_agent_id,
              toggles: togglesOf(agent, on),
            });
            done.push({ agent, bot, result });
            // A fresh array each time, because React ignores a state update with the same
            // reference and done keeps growing.
            setApplied([...done]);
          } catch (error) {
            // One failure does not stop the others. If one of three agents fails, done holds two,
            // the step becomes done and left still holds the third.
            failure = error;
          }
        }
        onImported();
        if (done.length === 0) throw failure;
        setStep('done');
      }),

    /** Chooses again, with one who stayed behind. */
    moveTeammate(id: string) {
      if (!snapshot) return;
      // Writes the ids of bots made here into the snapshot, so the next selection sees them as
      // already imported. The created map itself is kept.
      const bots = snapshot.found.bots.map((bot) => {
        const here = created.current.get(bot.id)?.id;
        return here ? { ...bot, already_imported_bot_id: here } : bot;
      });
      const found = { ...snapshot.found, bots };
      setSnapshot({ ...snapshot, found, mode: 'single_bot', single: id });
      setDocument(null);
      setApplied([]);
      setError(null);
      setStep('select');
    },
  };
}

export type Move = ReturnType<typeof useMove>;
