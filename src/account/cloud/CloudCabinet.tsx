/*
 * Renders the page a signed-in account sees while its cloud workspace cannot be opened. The
 * workspace state comes from `session`, and `recheck` asks the owner of this page to load it
 * again, so progress arrives as new props and not as local state. One hook runs the user's actions
 * one at a time and holds the notice about the last result, which the page header and the
 * workspace card share. Another hook calls `recheck` on a timer while the workspace is being
 * prepared. Passkeys and the install options do not depend on the workspace state.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { CloudAccountSession } from '../../engine/records/types';
import { CLOUD_TENANT_POLL_MS } from '../../engine/session';
import { ensureCloudTenant } from '../../engine/signIn';
import { useI18n } from '../../i18n/I18nProvider';
import { hasInstallers } from '../../shell/device/installer';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { StandalonePage } from '../../shell/kit/StandalonePage';
import { Screen } from '../../shell/screens/Screen';
import { ConnectComputerCard } from '../install/ConnectComputerCard';
import { DownloadBlock } from '../install/DownloadBlock';
import type { PasskeyStatus } from '../passkeys/listPasskeys';
import { passkeyOfferMemory } from '../security/passkeyOfferRules';
import { CloudWorkspaceCard } from './CloudWorkspaceCard';
import { useDarkPage } from './useDarkPage';
import './CloudCabinet.css';

/** The passkeys and the authenticator app. An account can have both before it has a workspace. */
function CloudSecurity() {
  const { t } = useI18n();
  // The empty dependency list keeps this function the same between renders, so the panel does not
  // get a new callback each time. A null status and a list with only revoked passkeys both return
  // early: for one item with `revokedAt` set, `some` gives false and nothing is remembered.
  const rememberPasskey = useCallback((status: PasskeyStatus | null) => {
    // Users who have a passkey do not get the passkey offer later.
    if (!status?.items.some(({ revokedAt }) => !revokedAt)) return;
    passkeyOfferMemory.set('enabled');
  }, []);
  return (
    <section className="cabinet576__card" aria-labelledby="cabinet576-security">
      <h2 id="cabinet576-security" className="eyebrow">
        {t('Безопасность входа')}
      </h2>
      <Screen name="PasskeysPanel" props={{ signedIn: true, onStateChange: rememberPasskey }} />
    </section>
  );
}

interface CloudCabinetProps {
  session: CloudAccountSession;
  /** Reloads the session. Resolves to whether the workspace can be used. */
  recheck: () => Promise<boolean>;
  onSignOut: () => Promise<boolean>;
}

/**
 * The value also tells the buttons which of them shows the spinner while the others are just
 * disabled.
 */
export type CabinetAction = 'ensure' | 'logout';
/**
 * The workspace card shows the first two. The page itself shows `logout_failed`, because signing
 * out is also possible from the header.
 */
export type CabinetNote = 'ensure_failed' | 'not_ready' | 'logout_failed';

/** Runs one action at a time and keeps the notice about its result. */
function useCabinetActions({ recheck, onSignOut }: Omit<CloudCabinetProps, 'session'>) {
  // A ref and not state, because a state change is only visible after the next render. Two quick
  // clicks could both read `running` as null, but the second one already sees this ref as true.
  const isRunning = useRef(false);
  const [running, setRunning] = useState<CabinetAction | null>(null);
  const [note, setNote] = useState<CabinetNote | null>(null);

  // Ignores a call while another action runs; it is not queued. `work` resolves to the notice to
  // show, or to null for none. The `finally` block releases the lock and enables the buttons again
  // even if `work` rejects.
  async function run(action: CabinetAction, work: () => Promise<CabinetNote | null>) {
    if (isRunning.current) return;
    isRunning.current = true;
    setRunning(action);
    // Removes the notice of the previous action at the start, so that an old failure is not shown
    // next to a new spinner.
    setNote(null);
    try {
      setNote(await work());
    } finally {
      isRunning.current = false;
      setRunning(null);
    }
  }
  return {
    running,
    note,
    ensure: () =>
      run('ensure', async () => {
        // A failed start returns here without `recheck`, so the session is not loaded again and
        // the user can retry at once.
        if (!(await ensureCloudTenant()).ok) return 'ensure_failed';
        await recheck();
        // If the workspace is ready, it replaces this page and the notice is not shown.
        return 'not_ready';
      }),
    signOut: () => run('logout', async () => ((await onSignOut()) ? null : 'logout_failed')),
  };
}

/**
 * Calls `recheck` every `CLOUD_TENANT_POLL_MS` while `isPreparing` is true. The first call comes
 * after one full period, not immediately. The timer does not wait for an earlier call to finish.
 */
function usePollWhilePreparing(isPreparing: boolean, recheck: () => Promise<boolean>): void {
  // Holds the newest `recheck` for the timer. If the timer effect depended on `recheck` itself, a
  // parent that passes a new function on each render would restart the interval each time and
  // could keep it from firing.
  const latest = useRef(recheck);
  useEffect(() => {
    latest.current = recheck;
  }, [recheck]);
  useEffect(() => {
    if (!isPreparing) return;
    const timer = setInterval(() => void latest.current(), CLOUD_TENANT_POLL_MS);
    // Stops the timer when the status is no longer being prepared and when the page unmounts.
    return () => clearInterval(timer);
  }, [isPreparing]);
}

/** The page of signed-in users whose workspace is not ready yet, or who have lost access to it. */
export function CloudCabinet({ session, recheck, onSignOut }: CloudCabinetProps) {
  const { t } = useI18n();
  const { emailMasked, tenantStatus } = session;
  const actions = useCabinetActions({ recheck, onSignOut });
  // The connect card is mounted only while this is true, so hiding it also drops any state it
  // holds.
  const [isConnecting, setIsConnecting] = useState(false);
  usePollWhilePreparing(tenantStatus === 'provisioning', recheck);
  useDarkPage();

  return (
    <StandalonePage
      className="cabinet576"
      data-theme="dark"
      data-cloud-cabinet576={tenantStatus}
      tools={
        <>
          {emailMasked && <span title={emailMasked}>{emailMasked}</span>}
          <Button size="sm" disabled={actions.running !== null} onClick={actions.signOut}>
            {actions.running === 'logout' && <Spinner />}
            {t(actions.running === 'logout' ? 'Выходим…' : 'Выйти')}
          </Button>
        </>
      }
    >
      <main className="cabinet576__main">
        <div>
          <span className="eyebrow">
            {t('Вход выполнен')}
            {emailMasked && ` · ${emailMasked}`}
          </span>
          <h1>{t('Личный облачный кабинет')}</h1>
        </div>
        {actions.note === 'logout_failed' && (
          <p className="cabinet576__alert" role="alert">
            {t('Не удалось выйти. Попробуйте через минуту.')}
          </p>
        )}
        <CloudWorkspaceCard status={tenantStatus} {...actions} />
        <CloudSecurity />
        <section className="cabinet576__card">
          <h2>{t('Начните прямо сейчас на компьютере или телефоне')}</h2>
          <p>{t('Tolva на компьютере работает с вашими подписками уже сейчас.')}</p>
          {hasInstallers() && <DownloadBlock openSignal={0} />}
          <Button aria-expanded={isConnecting} onClick={() => setIsConnecting(!isConnecting)}>
            {isConnecting ? t('Скрыть') : t('iux.connect_computer')}
          </Button>
          {isConnecting && <ConnectComputerCard />}
        </section>
      </main>
      <footer>{t('Ваши данные под вашим контролем · без рекламы и трекеров')}</footer>
    </StandalonePage>
  );
}
