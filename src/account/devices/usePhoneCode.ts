/*
 * Keeps at most one pairing code on display and replaces it at intervals while the page is
 * visible. Pairing, renewing and closing all go through `change`, which cancels the present code
 * first and creates the next one only after that has succeeded.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { engineErrorText } from '../../engine/errorTexts';
import type { PairingCode } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import type { useAction } from '../../shell/kit/useAction';

export const PHONE_PAIRING_QR_RENEW_MS = 100_000;

export interface PairingApi {
  create(): Promise<PairingCode>;
  cancel(codeId: string): Promise<unknown>;
}

/**
 * The active pairing code of the panel. A new code replaces it, and closing the panel cancels it.
 */
export function usePhoneCode(
  api: PairingApi,
  { run, setError }: Pick<ReturnType<typeof useAction>, 'run' | 'setError'>,
  notify: (text: string) => void,
) {
  const { t } = useI18n();
  const [code, setCode] = useState<PairingCode | null>(null);
  /** The error of the last attempt to cancel the active code. */
  const [cancelFailure, setCancelFailure] = useState<string | null>(null);
  // Holds the same code as the state, but is up to date at once. A running action would see the
  // state of the render it started in.
  const open = useRef<PairingCode | null>(null);
  const isClosed = useRef(false);

  const storeCode = (next: PairingCode | null) => {
    open.current = next;
    setCode(next);
  };

  const change = (name: 'pair' | 'renew' | 'pair-close', success?: string) =>
    run(name, async () => {
      // If the cancellation fails, the method stops here: the old code stays on display and no
      // second one is created beside it.
      if (open.current) {
        try {
          await api.cancel(open.current.id);
        } catch (failure) {
          const text = engineErrorText(failure);
          setCancelFailure(text);
          setError(t('Код не отозван: {value0}', { value0: text }));
          return;
        }
        storeCode(null);
        setCancelFailure(null);
      }
      if (name !== 'pair-close') {
        const next = await api.create();
        // The panel may close while `create` is running. The cleanup finds no code to cancel at
        // that moment, so the late one is cancelled here.
        if (isClosed.current) return void api.cancel(next.id).catch(() => {});
        storeCode(next);
      }
      if (success) notify(success);
    });

  const renew = useEffectEvent(() => {
    if (!document.hidden) void change('renew');
  });
  // A failed cancellation also stops the timer, until a later `change` succeeds.
  const isAutoRenewed = code !== null && cancelFailure === null;
  useEffect(() => {
    if (!isAutoRenewed) return;
    const timer = setInterval(renew, PHONE_PAIRING_QR_RENEW_MS);
    return () => clearInterval(timer);
  }, [isAutoRenewed]);

  const cancelOnClose = useEffectEvent(() => {
    if (open.current) api.cancel(open.current.id).catch(() => {});
  });
  useEffect(() => {
    // React's Strict Mode runs the cleanup and then this effect again in development; without the
    // reset, each new code would be cancelled at once.
    isClosed.current = false;
    return () => {
      isClosed.current = true;
      cancelOnClose();
    };
  }, []);

  return { code, cancelFailure, change };
}
