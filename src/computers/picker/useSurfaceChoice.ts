import { useRef, useState } from 'react';
import type { StepUpGrant } from '../../engine/client/requestCore';
import { engineErrorText } from '../../engine/errorTexts';
import type { ApprovalMode } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { surfaceLabel } from '../../shell/engineState/screen/surfaceRules';
import type { SettingScope } from '../../shell/engineState/types';
import { useAction } from '../../shell/kit/useAction';
import { lazyFunctions } from '../../shell/screens/lazyFunctions';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useMacSurfaceGate } from './useMacSurfaceGate';
import type { WorkPlaceId, WorkPlaces } from './workPlaces';

class NotSavedError extends Error {}

const formatSaveError = (failure: unknown) =>
  failure instanceof NotSavedError ? failure.message : engineErrorText(failure);

/**
 * Whether the bot still asks for approvals. Only then does full access give it new rights, which
 * the user has to confirm.
 */
const requiresApprovals = (mode: ApprovalMode | undefined) => mode !== 'auto' && mode !== 'full';

/** Saves where a bot or thread works and its access level, one change at a time. */
export function useSurfaceChoice(
  places: Pick<WorkPlaces, 'bot' | 'current' | 'ownMode'> & { isMacOnline?: boolean },
  threadId: string,
  scope: SettingScope,
  isShown = true,
) {
  const { engine } = useWorkspace();
  const { running, run, error, setError } = useAction(formatSaveError);
  const [saved, setSaved] = useState<string | null>(null);
  const [digest, setDigest] = useState<string | null>(null);
  const { bot, current, ownMode, isMacOnline } = places;
  const macs = useMacSurfaceGate(bot.id, isShown);
  const [gateNote, setGateNote] = useState<string | null>(null);
  // The place is also saved in the bot's computer binding, together with the access level. The
  // next change waits for this, so that its own access level is not overwritten.
  const bindingUpdate = useRef<Promise<void>>(undefined);

  function runAction(name: string, work: () => Promise<unknown>): Promise<boolean> {
    setSaved(null);
    setGateNote(null);
    return run(name, async () => {
      await bindingUpdate.current;
      await work();
    });
  }

  const saveMode = (mode: ApprovalMode | null, grant?: StepUpGrant) =>
    runAction(`approval:${mode ?? 'inherit'}`, async () => {
      if (!(await engine.saveApproval(bot.id, threadId, scope, mode, true, grant))) {
        throw new NotSavedError(
          translate(
            'Сервер не сохранил уровень доступа. Причина — в уведомлении; проверьте и повторите.',
          ),
        );
      }
      setSaved(translate('Уровень доступа сохранён'));
    });

  /**
   * Saves only which Mac the bot's tools may use, if any. The place that is stored for the bot
   * stays the same.
   */
  const saveGate = (name: string, deviceId: string | null, success: string) =>
    runAction(`surface:${name}`, async () => {
      const problem = await macs.setGate(deviceId);
      if (problem && !problem.needsEngineUpdate) throw new NotSavedError(problem.text);
      if (problem) setGateNote(problem.text);
      else setSaved(success);
    });
  const formatSavedText = (id: WorkPlaceId) =>
    translate('Сохранено: {value0}', { value0: surfaceLabel(id) });

  const saveSurface = async (id: WorkPlaceId) => {
    if (await engine.saveSurface(bot.id, threadId, scope, id, isMacOnline)) return;
    throw new NotSavedError(
      translate(
        'Сервер не сохранил этот выбор. Подробности — в уведомлении; прежние права намеренно не менялись.',
      ),
    );
  };

  const choice = {
    running,
    error,
    saved,
    macs,
    /** Explains what still has to happen before the choice of a Mac takes effect. */
    gateNote,
    /**
     * Identifies the change that the user has to confirm with a passkey before the bot gets full
     * access.
     */
    digest,
    clearDigest: () => setDigest(null),
    clear(): void {
      setError(null);
      setSaved(null);
      setGateNote(null);
    },

    async choosePlace(id: WorkPlaceId): Promise<void> {
      const enablesBrowser = scope === 'bot' && id === 'local' && bot.browser === false;
      if (id === current && !enablesBrowser) return;
      if (id === 'local' && macs.target) return choice.chooseMac(macs.target.deviceId);
      await runAction(`surface:${id}`, async () => {
        await saveSurface(id);
        setSaved(formatSavedText(id));
        // The binding belongs to the whole bot, so a change for a single thread does not affect
        // it.
        if (scope === 'bot') {
          bindingUpdate.current = lazyFunctions.computers.mirrorSurfaceToBinding(id, bot.id);
        }
        if (macs.isOnCloud) setGateNote((await macs.setGate(null))?.text ?? null);
      });
    },

    async chooseMac(deviceId: string): Promise<void> {
      await saveGate('mac', deviceId, translate('Бот работает на этом Mac'));
    },

    async leaveMac(): Promise<void> {
      if (current !== 'browser') return choice.choosePlace('browser');
      await saveGate('browser', null, formatSavedText('browser'));
    },

    async chooseMode(mode: ApprovalMode | null): Promise<void> {
      if (mode === ownMode) return;
      if (mode !== 'full' || !requiresApprovals(bot.approvalMode)) {
        await saveMode(mode);
        return;
      }
      let requiredDigest: string | null = null;
      const isChecked = await runAction('approval:full', async () => {
        const { findStepUpDigest } = await import('../../account/passkeys/stepUp');
        requiredDigest = await findStepUpDigest(engine.api, 'access_all', {
          botId: bot.id,
          target: 'full',
        });
      });
      if (!isChecked) return;
      if (requiredDigest === null) await saveMode(mode);
      else setDigest(requiredDigest);
    },

    async onConfirmed(token: string): Promise<void> {
      setDigest(null);
      if (digest) await saveMode('full', { token, digest });
    },
  };
  return choice;
}

export type SurfaceChoice = ReturnType<typeof useSurfaceChoice>;
