import { useState } from 'react';
import type { StepUpGrant } from '../../engine/client/core';
import { effectiveApprovalMode } from '../../engine/computerGuards';
import { engineErrorText } from '../../engine/errorTexts';
import type { ApprovalMode } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { surfaceLabel } from '../../shell/engineState/screen/surfaceRules';
import type { SettingScope } from '../../shell/engineState/types';
import { useAction } from '../../shell/kit/useAction';
import { neighbours } from '../../shell/screens/neighbours';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { PlaceId, Places } from './findPlaces';

class NotSaved extends Error {}

const explain = (failure: unknown) =>
  failure instanceof NotSaved ? failure.message : engineErrorText(failure);

/** A bot that need not ask already gains nothing. */
const asksNow = (mode: ApprovalMode | undefined) => mode !== 'auto' && mode !== 'full';

/** Saves where a bot or thread works and what it may do there, one thing at a time. */
export function useSurfaceChoice(places: Places, threadId: string, scope: SettingScope) {
  const { engine } = useWorkspace();
  const { running, run, error, setError } = useAction(explain);
  const [saved, setSaved] = useState<string | null>(null);
  const [digest, setDigest] = useState<string | null>(null);
  const { bot, thread, current, ownMode } = places;

  function act(name: string, work: () => Promise<unknown>): Promise<boolean> {
    setSaved(null);
    return run(name, work);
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

  return {
    running,
    error,
    saved,
    /** What a passkey has to confirm before the bot may stop asking. */
    digest,
    forgetDigest: () => setDigest(null),
    clear(): void {
      setError(null);
      setSaved(null);
    },

    async choosePlace(id: PlaceId): Promise<void> {
      const switchesBrowserOn = scope === 'bot' && id === 'local' && bot.browser === false;
      if (id === current && !switchesBrowserOn) return;
      await act(`surface:${id}`, async () => {
        if (!(await engine.saveSurface(bot.id, threadId, scope, id))) {
          throw new NotSaved(
            translate(
              'Сервер не сохранил этот выбор. Подробности — в уведомлении; прежние права намеренно не менялись.',
            ),
          );
        }
        setSaved(translate('Сохранено: {value0}', { value0: surfaceLabel(id) }));
        const mode = effectiveApprovalMode(bot, thread);
        const ownThread = scope === 'thread' ? threadId : undefined;
        void neighbours.computers?.mirrorSurfaceToBinding(id, mode, bot.id, ownThread);
      });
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
}

export type SurfaceChoice = ReturnType<typeof useSurfaceChoice>;
