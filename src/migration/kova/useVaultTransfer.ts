import { useEffect, useRef, useState } from 'react';
import { translate } from '../../i18n/translate';
import { discoverVault, transferVault, VaultLocalOnly, VaultTransferError } from './vaultClient';
import type { VaultTransferPreview, VaultTransferResult } from './vaultRecords';
import {
  buildVaultTransferRequest,
  emptySelection,
  vaultPresetSelection,
  vaultSelectionSize,
} from './vaultSelection';

type VaultState =
  | { step: 'start' | 'local_only' | 'discovering' }
  | { step: 'preview' | 'transferring'; preview: VaultTransferPreview }
  | { step: 'done'; result: VaultTransferResult }
  | { step: 'error'; message: string; isExpired: boolean };

/**
 * Holds the state of the vault transfer. The page only receives the names of logins and secrets,
 * never their values.
 */
export function useVaultTransfer(localOnly: boolean) {
  const [localState, setLocalState] = useState<VaultState>({ step: 'start' });
  const [folder, setFolder] = useState('');
  const [selection, setSelection] = useState(emptySelection);
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  const state: VaultState = localOnly ? { step: 'local_only' } : localState;

  /** Ignores results that arrive after the panel was closed. */
  async function handleRequest<Answer>(
    request: Promise<Answer>,
    onSuccess: (response: Answer) => void,
  ) {
    try {
      const response = await request;
      if (isOpen.current) onSuccess(response);
    } catch (error) {
      if (!isOpen.current) return;
      if (error instanceof VaultLocalOnly) return setLocalState({ step: 'local_only' });
      const transferError = error instanceof VaultTransferError ? error : null;
      setLocalState({
        step: 'error',
        message: transferError?.message ?? translate('vault87.err_server'),
        isExpired: transferError?.isExpired ?? false,
      });
    }
  }

  return {
    state,
    folder,
    setFolder,
    selection,
    setSelection,

    discover() {
      setLocalState({ step: 'discovering' });
      return handleRequest(discoverVault(folder), (preview) => {
        setSelection(vaultPresetSelection(preview, 'needed'));
        setLocalState({ step: 'preview', preview });
      });
    },

    transfer() {
      if (localState.step !== 'preview' || vaultSelectionSize(selection) === 0) return;
      const { preview } = localState;
      setLocalState({ step: 'transferring', preview });
      const request = buildVaultTransferRequest(preview, selection, folder);
      return handleRequest(transferVault(request), (result) =>
        setLocalState({ step: 'done', result }),
      );
    },
  };
}

export type VaultTransfer = ReturnType<typeof useVaultTransfer>;
