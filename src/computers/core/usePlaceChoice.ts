/*
 * Saves where a bot works and with what access, and reports the progress. save runs bind as an
 * action; bind finds the computer that fits the choice, sends the binding and remembers it. If the
 * engine asks for a step-up confirmation, bind stores the choice with a digest, and saveConfirmed
 * sends the same choice again with the token. Once a run is over, the list, the surface status and
 * the bots are refreshed.
 */
import { useState } from 'react';
import type { StepUpGrant } from '../../engine/client/headers';
import { EngineError } from '../../engine/errors';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { type BindingRequest, bindComputer, listComputers } from './api';
import { computersOf, pickTarget } from './places';
import type { ComputerBinding } from './records';
import type { ComputerListPoll } from './useComputerListPoll';

type Choice = ComputerBinding & Pick<BindingRequest, 'applyToAllThreads'>;

/** A choice that the engine makes only after its user has confirmed it with a passkey. */
interface Guarded {
  /**
   * Kept whole, so that the confirmed attempt repeats exactly what was chosen.
   */
  choice: Choice;
  name: string;
  digest: string;
}

/**
 * Stands in until something has been saved here or the list brings an active binding.
 */
const usual: ComputerBinding = { mode: 'auto', computerId: null, accessLevel: 'ask' };

/** Saves where a bot works and whether it asks there, one choice at a time. */
export function usePlaceChoice(
  { data, refresh }: ComputerListPoll,
  botId: string | undefined,
  threadId: string | undefined,
) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const saving = useAction();
  // The last binding saved through this hook. It takes precedence over the one in the polled list.
  const [saved, setSaved] = useState<ComputerBinding | null>(null);
  const [wanted, setWanted] = useState<string | null>(null);
  const [guarded, setGuarded] = useState<Guarded | null>(null);

  async function bind(choice: Choice, name: string, grant?: StepUpGrant) {
    const { mode, accessLevel, applyToAllThreads } = choice;
    // Whoever chooses before the list has come means a computer all the same.
    const { computers } = data ?? (await listComputers(botId));
    // The computer named in the choice is kept only if its type fits the mode. Going from
    // cloud_computer to cloud_browser, the old id finds no match and pickTarget selects another.
    const kept = computersOf(mode, computers).find(
      ({ computerId }) => computerId === choice.computerId,
    );
    const target = kept ?? pickTarget(mode, computers);
    // pickTarget finds nothing only in an empty list; "auto" then takes the place of the id in the
    // request and in the saved binding.
    const computerId = target?.computerId ?? 'auto';
    try {
      const request = { mode, accessLevel, botId, threadId, applyToAllThreads };
      await bindComputer(computerId, request, grant);
    } catch (failure) {
      if (failure instanceof EngineError && failure.code === 'step_up_needed') {
        // Loaded on demand, so the passkey code is fetched only when a confirmation is needed.
        const { stepUpActionDigest } = await import('../../account/passkeys/stepUp');
        const digest = stepUpActionDigest('access_all', { botId, target: 'full' });
        setGuarded({ choice, name, digest });
      }
      // Thrown on even when the choice was stored for confirmation. This skips setSaved, so an
      // unconfirmed choice is not shown as the current one.
      throw failure;
    }
    setSaved({ mode, accessLevel, computerId });
  }

  /** Other places of the page also tell where the bot works. */
  function reload(): void {
    refresh();
    void engine.refreshSurfaceStatus();
  }

  async function save(choice: Choice, name: string, grant?: StepUpGrant): Promise<void> {
    // Names the choice in progress, so the page can mark it before the engine has answered.
    setWanted(name);
    await saving.run(name, () => bind(choice, name, grant), t('Сохранено'));
    setWanted(null);
    reload();
    void engine.refreshBots();
  }

  return {
    current: saved ?? data?.activeBinding ?? usual,
    save,
    reload,
    wanted,
    isBusy: saving.running !== null,
    hasFailed: saving.error !== null,
    result: saving.error ? t('Не сохранилось. Попробуй ещё раз.') : saving.done,
    digest: guarded?.digest,
    forgetGuarded: () => setGuarded(null),
    // Does nothing when no choice is waiting. The digest must go with the token, and the stored
    // choice remains until forgetGuarded clears it.
    async saveConfirmed(token: string): Promise<void> {
      if (guarded) await save(guarded.choice, guarded.name, { token, digest: guarded.digest });
    },
  };
}
