import { useState } from 'react';
import { flushSync } from 'react-dom';
import type { StepUpGrant } from '../../../engine/client/requestCore';
import type { BotBinding } from '../../../engine/records/workspaceTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { AccessFailure, accessErrorText, waitAtMost } from './accessFailure';
import { type AdminAccessSnapshot, readAdminSnapshot } from './accessSnapshot';
import { giveFullAccess, restoreAccess } from './fullAccess';
import { useIsLent } from './useIsLent';
import { changeVaultBots, type VaultItem } from './vaultAccess';

const ADMIN_SWITCH_TIMEOUT_MS = 15_000;
const ADMIN_LIGHT_REFRESH_MS = 8_000;

const tooLate = (): never => {
  throw new AccessFailure(
    translate(
      'Сервер не ответил за 15 секунд. Права не изменены или изменены частично — проверьте и повторите.',
    ),
  );
};

/** What the panel of a bot's rights does, one thing at a time. */
export function useBotAccess(botId: string) {
  const { t } = useI18n();
  const { engine, workspaceStore } = useWorkspace();
  const isLent = useIsLent(botId);
  const { running, run, error, setError } = useAction(accessErrorText);
  const [last, setLast] = useState('');
  const [done, setDone] = useState<string | null>(null);
  const [snapshot, setSnapshot] = useState(() => readAdminSnapshot(botId));
  const [digest, setDigest] = useState<string | null>(null);

  async function act(name: string, work: () => Promise<unknown>, success: string | null) {
    setLast(name);
    setDone(null);
    const hasWorked = await run(name, work);
    if (hasWorked) setDone(success);
    return hasWorked;
  }

  const refresh = () =>
    waitAtMost<unknown>(
      ADMIN_LIGHT_REFRESH_MS,
      Promise.allSettled([
        engine.refreshBots(),
        engine.refreshSurfaceStatus(),
        workspaceStore.loadVault(),
      ]),
      () => {},
    );

  const changeAccess = (
    name: string,
    change: () => Promise<AdminAccessSnapshot>,
    success: string,
  ) => {
    const work = async () => {
      setSnapshot(await change());
      // An answer that came too late makes this one untrue.
      setError(null);
      await refresh();
    };
    return act(name, () => waitAtMost(ADMIN_SWITCH_TIMEOUT_MS, work(), tooLate), success);
  };

  const enable = (grant?: StepUpGrant) =>
    changeAccess(
      'admin:enable',
      () => giveFullAccess(engine, botId, grant),
      isLent
        ? t('Бот работает без вопросов; прежние права запомнены')
        : t('Полный доступ включён; прежние права запомнены'),
    );

  return {
    running,
    done,
    adminError: last.startsWith('admin:') ? error : null,
    vaultError: last.startsWith('vault:') ? error : null,
    isAdmin: snapshot?.active === true,
    /** What the user has to confirm with a passkey before the bot gets all rights. */
    digest,
    forgetDigest: () => setDigest(null),
    onConfirmed(token: string): void {
      // From here on the panel shows how it goes, not the window for the passkey.
      flushSync(() => setDigest(null));
      if (digest) void enable({ token, digest });
    },

    /** Gives all rights, or asks for the passkey first. */
    async prepare(): Promise<void> {
      let goOn = () => {};
      const check = async () => {
        const { findStepUpDigest } = await import('../../../account/passkeys/stepUp');
        const context = { botId, target: 'full' };
        const found = await findStepUpDigest(engine.api, 'access_all', context);
        goOn = () => (found === null ? void enable() : setDigest(found));
      };
      const isChecked = await act(
        'admin:precheck',
        () => waitAtMost(ADMIN_SWITCH_TIMEOUT_MS, check(), tooLate),
        null,
      );
      if (isChecked) goOn();
    },

    async restore(): Promise<void> {
      if (!snapshot) return;
      const isRestored = await changeAccess(
        'admin:restore',
        () => restoreAccess(engine, botId, snapshot),
        t('Прежние выборочные права возвращены'),
      );
      // Some of the rights may have changed all the same.
      if (!isRestored) void refresh();
    },

    changeVault: (name: string, decide: (item: VaultItem) => BotBinding, success: string) =>
      act(
        `vault:${name}`,
        () => changeVaultBots(engine.api, decide).finally(workspaceStore.loadVault),
        success,
      ),
  };
}

export type BotAccess = ReturnType<typeof useBotAccess>;
