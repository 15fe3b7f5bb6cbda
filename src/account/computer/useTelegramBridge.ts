/*
 * Holds the state of the Telegram link for the interface and runs the actions that change it.
 * Loading on mount and by timer brings in what the engine reports, while redeeming and unlinking
 * first write the expected status locally and then load again. Refs remember the last status,
 * whether a bridge was seen and whether the component is mounted, so that an answer arriving late
 * is judged by current values. Actions clear the old messages first and end in a translated
 * notice, an error or an issued code.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import {
  EMPTY_TELEGRAM_BRIDGE_STATUS,
  type IssuedCode,
  issueTelegramPairCode,
  loadTelegramBridgeStatus,
  redeemTelegramPairCode,
  revokeTelegramBridge,
} from './telegramBridge';
import {
  type HistoryScope,
  normalizeTelegramPairCode,
  TELEGRAM_BRIDGE_ERROR_TEXT,
  type TelegramBridgeError,
  type TelegramLinkState,
} from './telegramRules';

/** The Telegram link of this computer and the actions that change it. */
export function useTelegramBridge(pollMs: number) {
  const { t } = useI18n();
  const [status, setStatus] = useState(EMPTY_TELEGRAM_BRIDGE_STATUS);
  const [isLoaded, setIsLoaded] = useState(false);
  const [issued, setIssued] = useState<IssuedCode | null>(null);
  const [typed, setTyped] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [notice, setNotice] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  // Refs rather than state: load reads them without depending on them, so it is not recreated with
  // each answer, which would trigger another load and restart the timer.
  const lastStatus = useRef<TelegramLinkState>('disconnected');
  const hasBridge = useRef(false);
  const isShown = useRef(false);

  const load = useCallback(async () => {
    const next = await loadTelegramBridgeStatus();
    // Drops an answer that arrives after the component was unmounted.
    if (!isShown.current) return;
    // A failed request does not end an existing link.
    if (hasBridge.current && !next.available) return;
    hasBridge.current = next.available;
    // The step from pending to online is how a finished pairing is recognized. A link that is
    // already online at the first load gives no notice, because the ref starts as "disconnected".
    if (lastStatus.current === 'pending' && next.status === 'online') {
      setNotice(t('Подключено. Напишите @tolvaagent, и работа придёт на этот компьютер.'));
      setIssued(null);
      setTyped('');
    }
    lastStatus.current = next.status;
    setStatus(next);
    setIsLoaded(true);
  }, [t]);

  useEffect(() => {
    isShown.current = true;
    void load();
    return () => {
      isShown.current = false;
    };
  }, [load]);

  // An issued code keeps the polling going even while the engine still reports "disconnected",
  // since the confirmation happens elsewhere. A pollMs of 0 turns polling off.
  const isWaiting = pollMs > 0 && (status.status !== 'disconnected' || issued !== null);
  useEffect(() => {
    if (!isWaiting) return;
    // Ticks are skipped while the page is hidden, but the timer keeps running.
    const timer = setInterval(() => !document.hidden && load(), pollMs);
    return () => clearInterval(timer);
  }, [isWaiting, pollMs, load]);

  const clearMessages = () => {
    setError(null);
    setNotice(null);
  };
  const showError = (kind: TelegramBridgeError) => setError(t(TELEGRAM_BRIDGE_ERROR_TEXT[kind]));
  async function call<Result>(ask: () => Promise<Result>): Promise<Result> {
    setIsBusy(true);
    const result = await ask();
    setIsBusy(false);
    return result;
  }

  const redeem = async (scope: HistoryScope) => {
    clearMessages();
    // An incomplete code gets a hint about the format here, without a request and without the busy
    // state.
    if (!normalizeTelegramPairCode(typed)) {
      return setError(t('Введите код целиком: TLV-XXXX-XX.'));
    }
    const result = await call(() => redeemTelegramPairCode(typed, scope));
    if (!result.ok) return showError(result.error);
    setNotice(t('Код принят. Теперь нажмите «Да» в Telegram.'));
    const pairingExpiresAt = result.value.expiresAt;
    // Shows the pending state at once instead of waiting for the load below.
    setStatus((before) => ({
      ...before,
      available: true,
      status: 'pending',
      scope,
      pairingExpiresAt,
    }));
    // Has to be set before the load, so that an answer that is already "online" still counts as a
    // finished pairing.
    lastStatus.current = 'pending';
    void load();
  };

  const issue = async (scope: HistoryScope) => {
    clearMessages();
    const result = await call(() => issueTelegramPairCode(scope));
    if (!result.ok) return showError(result.error);
    setIssued(result.value);
    // The shown status stays as it is; only the ref changes, so that the next load can recognize
    // the pairing.
    lastStatus.current = 'pending';
  };

  const unlink = async () => {
    clearMessages();
    // The request and the filter below use the same id, even if a poll replaces the status in
    // between.
    const { deviceId } = status;
    const result = await call(() => revokeTelegramBridge(deviceId));
    if (!result.ok) return showError(result.error);
    setStatus((before) => ({
      ...before,
      status: 'disconnected',
      activeJobs: 0,
      devices: before.devices.filter(({ id, isThis }) => !isThis && id !== deviceId),
    }));
    // Keeps a later "online" from being announced as the end of an earlier pairing.
    lastStatus.current = 'disconnected';
    setIssued(null);
    setNotice(t('Отвязано. Запущенная работа остановлена, история сохранена.'));
    void load();
  };

  const type = (text: string) => {
    setTyped(text);
    setError(null);
  };
  return {
    status,
    isLoaded,
    issued,
    typed,
    type,
    isBusy,
    notice,
    error,
    clearError: () => setError(null),
    redeem,
    issue,
    unlink,
  };
}

export type TelegramBridge = ReturnType<typeof useTelegramBridge>;
