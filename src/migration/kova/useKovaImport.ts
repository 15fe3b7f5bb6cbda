import { useMemo, useRef, useState } from 'react';
import { getCardKey } from '../../engine/migration/buildDocument';
import type { MigrationDocument } from '../../engine/migration/migrationDocument';
import { botsForAgents } from '../../engine/migration/teamGraph';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { migrationToPackage } from '../converters/migrationToPackage';
import { type CardSwitches, getCardSwitches, getCards } from '../hub/cardSwitches';
import type { CreatedBot, ReviewAgent, ReviewDocument } from '../service/types';
import type { KovaSelectionSnapshot } from './KovaLocalSelector';
import { applyKovaImport, type KovaApplyResult, previewKovaImport } from './kovaClient';
import { kovaFailureText } from './kovaFetch';

/**
 * Builds a package with the profiles and skills of the bots. Their memory and schedules are
 * imported afterwards.
 */
function buildPackage(document: ReviewDocument, agents: ReviewDocument['agents']) {
  const withoutRoutines = {
    ...document,
    agents: agents.map((agent) => ({ ...agent, routines: [] })),
  };
  const cards = new Set(getCards(agents).map(({ id }) => id));
  const team = migrationToPackage(withoutRoutines as unknown as MigrationDocument, cards).document;
  for (const [at, { source_agent_id }] of agents.entries()) {
    const member = team.package.agents[at];
    // If the response to this request is lost, the engine recognizes the bot by these ids in the
    // next attempt.
    if (member) member.moved_from = { migration_id: document.migration_id, source_agent_id };
  }
  return team;
}

/** Creates the bots that do not exist yet. Returns them by the id of their agent. */
async function createMissingBots(
  document: ReviewDocument,
  existing: ReadonlyMap<string, CreatedBot>,
  importTeam: (team: object) => Promise<{ bots: CreatedBot[] }>,
): Promise<ReadonlyMap<string, CreatedBot>> {
  const missing = document.agents.filter(({ source_agent_id }) => !existing.has(source_agent_id));
  if (missing.length === 0) return new Map();
  const { bots } = await importTeam(buildPackage(document, missing));
  return botsForAgents(missing, bots);
}

/** A bot that has received its chats, memory and schedules. */
export interface AppliedBot {
  agent: ReviewAgent;
  bot: CreatedBot;
  result: KovaApplyResult;
}

type Step = 'select' | 'review' | 'done';

const getCardToggles = (agent: ReviewAgent, on: CardSwitches) =>
  Object.fromEntries(getCards([agent]).map(({ id, key }) => [id, on[key] === true]));

/** Holds the state of the import from Kova and runs its steps. */
export function useKovaImport(onImported: () => void) {
  const { settingsStore } = useWorkspace();
  const { running, run, error, setError } = useAction(kovaFailureText);
  const [step, setStep] = useState<Step>('select');
  const [snapshot, setSnapshot] = useState<KovaSelectionSnapshot | null>(null);
  const [document, setDocument] = useState<ReviewDocument | null>(null);
  const [on, setOn] = useState<CardSwitches>({});
  const [applied, setApplied] = useState<AppliedBot[]>([]);
  /**
   * The bots that were already created. They are kept after a failed attempt, so that the next
   * one creates no duplicates.
   */
  const created = useRef(new Map<string, CreatedBot>());

  /** The document to import. Each of its memory cards has the state that the user has chosen. */
  const selected = useMemo(() => {
    if (!document) return null;
    const agents = document.agents.map((agent) => {
      const cards = agent.passport.cards.map((card) => ({
        ...card,
        enabled: on[getCardKey(agent, card)] === true,
      }));
      return { ...agent, passport: { ...agent.passport, cards } };
    });
    return { ...document, agents };
  }, [document, on]);

  const isApplied = ({ source_agent_id }: ReviewAgent) =>
    applied.some(({ agent }) => agent.source_agent_id === source_agent_id);
  const remaining = selected?.agents.filter((agent) => !isApplied(agent)) ?? [];

  const preview = (options: KovaSelectionSnapshot) =>
    run('preview', async () => {
      const opened = await previewKovaImport(options);
      setSnapshot(options);
      setDocument(opened);
      setOn((before) => getCardSwitches(opened, before));
      setApplied([]);
      setStep('review');
    });

  return {
    step,
    snapshot,
    document: selected,
    on,
    setOn,
    applied,
    remaining,
    skippedCards: getCards(selected?.agents ?? []).filter(({ enabled }) => !enabled).length,
    running,
    error,
    preview,

    back() {
      setError(null);
      setStep('select');
    },

    setTeamMemory: (includeTeamMemory: boolean) =>
      snapshot && preview({ ...snapshot, includeTeamMemory }),

    /**
     * Creates missing bots, then imports the data of each remaining bot, one at a time. Bots that
     * failed before are tried again.
     */
    importBots: () =>
      run('move', async () => {
        if (!selected || !snapshot) return;
        const known = new Map<string, CreatedBot>();
        for (const { id, name, already_imported_bot_id: importedId } of snapshot.found.bots) {
          if (importedId) known.set(id, { id: importedId, name });
        }
        for (const [id, bot] of created.current) known.set(id, bot);
        const newBots = await createMissingBots(selected, known, settingsStore.importTeam);
        for (const [id, bot] of newBots) {
          created.current.set(id, bot);
          known.set(id, bot);
        }
        if (newBots.size > 0) onImported();
        const done = [...applied];
        let failure: unknown = null;
        for (const agent of remaining) {
          const bot = known.get(agent.source_agent_id);
          if (!bot) continue;
          try {
            const result = await applyKovaImport({
              migrationId: selected.migration_id,
              targetBotId: bot.id,
              sourceAgentId: agent.source_agent_id,
              toggles: getCardToggles(agent, on),
            });
            done.push({ agent, bot, result });
            setApplied([...done]);
          } catch (error) {
            failure = error;
          }
        }
        onImported();
        if (done.length === 0) throw failure;
        setStep('done');
      }),

    /** Returns to the selection with this teammate selected. */
    selectTeammate(id: string) {
      if (!snapshot) return;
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

export type KovaImport = ReturnType<typeof useKovaImport>;
