/*
 * Connects the choice of a place to work with the request that stores it. `save` runs `bind`,
 * which finds a suitable computer and sends the binding. If the engine asks for a passkey, the
 * choice is kept in `pending`, and `saveConfirmed` repeats it with the token. After an attempt,
 * the list, the surface status and the bots are reloaded.
 */
import { useState } from 'react';
import type { StepUpGrant } from '../../engine/client/headers';
import { EngineError } from '../../engine/errors';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { filterComputersByMode, pickBindingTarget } from './computerBinding';
import type { ComputerBinding } from './computerRecord';
import { type BindingRequest, bindComputer, listComputers } from './computersApi';
import type { ComputerListPoll } from './useComputerListPoll';

type BindingChoice = ComputerBinding & Pick<BindingRequest, 'applyToAllThreads'>;

/** A choice that the engine accepts only after a passkey confirmation. */
interface PendingConfirmation {
  choice: BindingChoice;
  name: string;
  /**
   * Identifies the action to confirm. The same value is sent back with the token as the grant.
   */
  digest: string;
}

/**
 * Shown until a binding has been saved or loaded.
 */
const defaultBinding: ComputerBinding = { mode: 'auto', computerId: null, accessLevel: 'ask' };

/** Saves where a bot works and its access level, one change at a time. */
export function useComputerBinding(
  { data, refresh }: ComputerListPoll,
  botId: string | undefined,
  threadId: string | undefined,
) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const saving = useAction();
  // The last binding saved here. It takes precedence over the one in the polled list, which may be
  // older.
  const [saved, setSaved] = useState<ComputerBinding | null>(null);
  const [wanted, setWanted] = useState<string | null>(null);
  const [pending, setPending] = useState<PendingConfirmation | null>(null);

  async function bind(choice: BindingChoice, name: string, grant?: StepUpGrant) {
    const { mode, accessLevel, applyToAllThreads } = choice;
    // The user may select a place before the list has loaded, but the request needs the id of a
    // computer.
    const { computers } = data ?? (await listComputers(botId));
    // The chosen computer counts only if it fits the mode. Otherwise, or if the choice names none,
    // a target is picked for the mode, and "auto" remains if there is none.
    const selected = filterComputersByMode(mode, computers).find(
      ({ computerId }) => computerId === choice.computerId,
    );
    const target = selected ?? pickBindingTarget(mode, computers);
    const computerId = target?.computerId ?? 'auto';
    try {
      const request = { mode, accessLevel, botId, threadId, applyToAllThreads };
      await bindComputer(computerId, request, grant);
    } catch (failure) {
      if (failure instanceof EngineError && failure.code === 'step_up_needed') {
        // Loaded on demand, because most changes need no passkey.
        const { stepUpActionDigest } = await import('../../account/passkeys/stepUp');
        const digest = stepUpActionDigest('access_all', { botId, target: 'full' });
        setPending({ choice, name, digest });
      }
      // Thrown again even when a confirmation is pending, because the binding has not been saved
      // yet.
      throw failure;
    }
    // Reached only after the engine has accepted the request. It keeps the id that was really
    // sent, which can differ from the chosen one.
    setSaved({ mode, accessLevel, computerId });
  }

  /** Also reloads the status for the other parts of the page that show where the bot works. */
  function reload(): void {
    refresh();
    void engine.refreshSurfaceStatus();
  }

  async function save(choice: BindingChoice, name: string, grant?: StepUpGrant): Promise<void> {
    // Names the choice in progress, so that the page can show it before the engine has answered.
    setWanted(name);
    await saving.run(name, () => bind(choice, name, grant), t('Сохранено'));
    setWanted(null);
    reload();
    void engine.refreshBots();
  }

  return {
    current: saved ?? data?.activeBinding ?? defaultBinding,
    save,
    reload,
    wanted,
    isBusy: saving.running !== null,
    hasFailed: saving.error !== null,
    result: saving.error ? t('Не сохранилось. Попробуй ещё раз.') : saving.done,
    digest: pending?.digest,
    cancelConfirmation: () => setPending(null),
    async saveConfirmed(token: string): Promise<void> {
      // Without a pending choice, the token is ignored. Otherwise the original choice goes through
      // `save` again, now with a grant.
      if (pending) await save(pending.choice, pending.name, { token, digest: pending.digest });
    },
  };
}
