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
import type { PlaceId, Places } from './findPlaces';
import { useMacGate } from './useMacGate';

class NotSaved extends Error {}

const explain = (failure: unknown) =>
  failure instanceof NotSaved ? failure.message : engineErrorText(failure);

/** A bot that need not ask already gains nothing. */
const asksNow = (mode: ApprovalMode | undefined) => mode !== 'auto' && mode !== 'full';

/** Saves where a bot or thread works and what it may do there, one thing at a time. */
export function useSurfaceChoice(
  places: Pick<Places, 'bot' | 'current' | 'ownMode'>,
  threadId: string,
  scope: SettingScope,
  isShown = true,
) {
  const { engine } = useWorkspace();
  const { running, run, error, setError } = useAction(explain);
  const [saved, setSaved] = useState<string | null>(null);
  const [digest, setDigest] = useState<string | null>(null);
  const { bot, current, ownMode } = places;
  const macs = useMacGate(bot.id, isShown);
  const [gateNote, setGateNote] = useState<string | null>(null);
  // It carries the rights of its moment, and must not come after those of the next choice.
  const mirroring = useRef<Promise<void>>(undefined);

  function act(name: string, work: () => Promise<unknown>): Promise<boolean> {
    setSaved(null);
    setGateNote(null);
    return run(name, async () => {
      await mirroring.current;
      await work();
    });
  }

  const saveMode = (mode: ApprovalMode | null, grant?: StepUpGrant) =>
    act(`approval:${mode ?? 'inherit'}`, async () => {
      if (!(await engine.saveApproval(bot.id, threadId, scope, mode, true, grant))) {
        throw new NotSaved(
          translate(
            'Сервер не сохранил уровень доступа. Причина — в уведомлении; проверьте и повторите.',
          ),
        );
      }
      setSaved(translate('Уровень доступа сохранён'));
    });

  /** Changes only which computer the bot's tools may reach. */
  const openGate = (name: string, deviceId: string | null, success: string) =>
    act(`surface:${name}`, async () => {
      const left = await macs.open(deviceId);
      if (left && !left.pending) throw new NotSaved(left.text);
      if (left) setGateNote(left.text);
      else setSaved(success);
    });
  const savedAt = (id: PlaceId) => translate('Сохранено: {value0}', { value0: surfaceLabel(id) });

  const saveSurface = async (id: PlaceId) => {
    if (await engine.saveSurface(bot.id, threadId, scope, id)) return;
    throw new NotSaved(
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
    /** What still has to happen until the choice of a Mac, or against one, holds. */
    gateNote,
    /** What a passkey has to confirm before the bot may stop asking. */
    digest,
    forgetDigest: () => setDigest(null),
    clear(): void {
      setError(null);
      setSaved(null);
      setGateNote(null);
    },

    async choosePlace(id: PlaceId): Promise<void> {
      const switchesBrowserOn = scope === 'bot' && id === 'local' && bot.browser === false;
      if (id === current && !switchesBrowserOn) return;
      if (id === 'local' && macs.target) return choice.chooseMac(macs.target.deviceId);
      await act(`surface:${id}`, async () => {
        await saveSurface(id);
        setSaved(savedAt(id));
        // The place of one thread is not that of its bot, and neither are its rights.
        if (scope === 'bot') {
          mirroring.current = lazyFunctions.computers.mirrorSurfaceToBinding(id, bot.id);
        }
        if (macs.isOnCloud) setGateNote((await macs.open(null))?.text ?? null);
      });
    },

    async chooseMac(deviceId: string): Promise<void> {
      await openGate('mac', deviceId, translate('Бот работает на этом Mac'));
    },

    async leaveMac(): Promise<void> {
      if (current !== 'browser') return choice.choosePlace('browser');
      await openGate('browser', null, savedAt('browser'));
    },

    async chooseMode(mode: ApprovalMode | null): Promise<void> {
      if (mode === ownMode) return;
      if (mode !== 'full' || !asksNow(bot.approvalMode)) {
        await saveMode(mode);
        return;
      }
      let found: string | null = null;
      const isChecked = await act('approval:full', async () => {
        const { findStepUpDigest } = await import('../../account/passkeys/stepUp');
        found = await findStepUpDigest(engine.api, 'access_all', { botId: bot.id, target: 'full' });
      });
      if (!isChecked) return;
      if (found === null) await saveMode(mode);
      else setDigest(found);
    },

    async onConfirmed(token: string): Promise<void> {
      setDigest(null);
      if (digest) await saveMode('full', { token, digest });
    },
  };
  return choice;
}

export type SurfaceChoice = ReturnType<typeof useSurfaceChoice>;
