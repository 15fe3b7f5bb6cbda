/*
 * Runs the actions of a bot's permissions panel and holds the state that the panel shows. Enabling
 * full access starts with a check: it either goes straight to the grant or sets `digest`, and then
 * the grant waits for the passkey token. Granting and restoring both pass through `changeAccess`,
 * which keeps the returned snapshot and reloads the engine data within a time limit. Vault changes
 * take a shorter path without that limit. All actions share one error, and the prefix of the
 * action name, `admin:` or `vault:`, decides where it appears.
 */
import { useState } from 'react';
import { flushSync } from 'react-dom';
import type { StepUpGrant } from '../../../engine/client/requestCore';
import type { BotBinding } from '../../../engine/records/workspaceTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { AccessError, accessErrorText, withTimeout } from './accessError';
import { type AdminAccessSnapshot, readAdminSnapshot } from './accessSnapshot';
import { grantFullAccess, restoreAccess } from './fullAccess';
import { useIsLent } from './useIsLent';
import { changeVaultBots, type VaultItem } from './vaultItems';

/**
 * Covers a change together with the reload after it. If the reload uses its full 8 seconds, 7
 * remain for the change. The text in `throwTimeout` names the 15 seconds, so both must be edited
 * together.
 */
const ADMIN_SWITCH_TIMEOUT_MS = 15_000;
const ADMIN_LIGHT_REFRESH_MS = 8_000;

/**
 * Throwing inside the timeout callback rejects the race, so the action ends as failed. The type
 * `never` lets it stand in for any result.
 */
const throwTimeout = (): never => {
  throw new AccessError(
    translate(
      'Сервер не ответил за 15 секунд. Права не изменены или изменены частично — проверьте и повторите.',
    ),
  );
};

/** The actions of the permissions panel. Only one runs at a time. */
export function useBotAccess(botId: string) {
  const { t } = useI18n();
  const { engine, workspaceStore } = useWorkspace();
  const isLent = useIsLent(botId);
  const { running, run, error, setError } = useAction(accessErrorText);
  const [lastAction, setLastAction] = useState('');
  const [done, setDone] = useState<string | null>(null);
  // Read from the device only on the first render. Later values come from `changeAccess`.
  const [snapshot, setSnapshot] = useState(() => readAdminSnapshot(botId));
  const [digest, setDigest] = useState<string | null>(null);

  // Clears the old success message before the work starts. The returned flag tells callers whether
  // they may continue, and a `success` of null ends the action without a message.
  async function runAction(name: string, work: () => Promise<unknown>, success: string | null) {
    setLastAction(name);
    setDone(null);
    const hasSucceeded = await run(name, work);
    if (hasSucceeded) setDone(success);
    return hasSucceeded;
  }

  // A reload that fails or takes longer than 8 seconds does not reject, so it cannot by itself
  // turn a completed change into an error.
  const refresh = () =>
    withTimeout<unknown>(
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
    // Continues even after the time limit has ended the action, so a late success still updates
    // the snapshot and with it `isAdmin`.
    const work = async () => {
      setSnapshot(await change());
      // The request may succeed after its timeout. The timeout error is outdated then.
      setError(null);
      await refresh();
    };
    return runAction(
      name,
      () => withTimeout(ADMIN_SWITCH_TIMEOUT_MS, work(), throwTimeout),
      success,
    );
  };

  const enable = (grant?: StepUpGrant) =>
    changeAccess(
      'admin:enable',
      () => grantFullAccess(engine, botId, grant),
      isLent
        ? t('Бот работает без вопросов; прежние права запомнены')
        : t('Полный доступ включён; прежние права запомнены'),
    );

  return {
    running,
    done,
    adminError: lastAction.startsWith('admin:') ? error : null,
    vaultError: lastAction.startsWith('vault:') ? error : null,
    isAdmin: snapshot?.active === true,
    /**
     * Identifies the request that the user must confirm with a passkey before the bot gets full
     * access. Null if nothing has to be confirmed.
     */
    digest,
    cancelConfirmation: () => setDigest(null),
    onConfirmed(token: string): void {
      // Closes the passkey dialog first, because the panel shows the progress.
      flushSync(() => setDigest(null));
      // `digest` still has the value from the render that created this callback, although the
      // state was just set to null.
      if (digest) void enable({ token, digest });
    },

    /** Enables full access, or opens the passkey dialog if a confirmation is required. */
    async prepare(): Promise<void> {
      // The next step is only stored here and runs after the check has ended, because `enable` is
      // an action too and only one runs at a time. If the check times out, `proceed` is not
      // called, even if the digest arrives later.
      let proceed = () => {};
      const check = async () => {
        const { findStepUpDigest } = await import('../../../account/passkeys/stepUp');
        const context = { botId, target: 'full' };
        const requiredDigest = await findStepUpDigest(engine.api, 'access_all', context);
        proceed = () => (requiredDigest === null ? void enable() : setDigest(requiredDigest));
      };
      const isChecked = await runAction(
        'admin:precheck',
        () => withTimeout(ADMIN_SWITCH_TIMEOUT_MS, check(), throwTimeout),
        null,
      );
      if (isChecked) proceed();
    },

    async restore(): Promise<void> {
      if (!snapshot) return;
      const isRestored = await changeAccess(
        'admin:restore',
        () => restoreAccess(engine, botId, snapshot),
        t('Прежние выборочные права возвращены'),
      );
      // Reloads the permissions, because some of them may have changed before the error.
      if (!isRestored) void refresh();
    },

    // The vault is reloaded after failures too, because some items may have been updated before
    // the error was reported.
    changeVault: (name: string, decide: (item: VaultItem) => BotBinding, success: string) =>
      runAction(
        `vault:${name}`,
        () => changeVaultBots(engine.api, decide).finally(workspaceStore.loadVault),
        success,
      ),
  };
}

export type BotAccess = ReturnType<typeof useBotAccess>;
