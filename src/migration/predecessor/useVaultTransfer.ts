/*
 * Steps through finding a vault, previewing its entries and transferring the selected ones. Each
 * step is one variant of a single state, so a preview or a result exists just where its step has
 * it. Both requests go through follow, which turns answers and errors into the next state.
 */
import { useEffect, useRef, useState } from 'react';
import { translate } from '../../i18n/translate';
import {
  buildVaultTransferRequest,
  emptySelection,
  vaultPresetSelection,
  vaultSelectionSize,
} from './vaultChoice';
import { discoverVault, transferVault, VaultLocalOnly, VaultTransferError } from './vaultClient';
import type { VaultTransferPreview, VaultTransferResult } from './vaultRecords';

type VaultState =
  | { step: 'start' | 'local_only' | 'discovering' }
  | { step: 'preview' | 'transferring'; preview: VaultTransferPreview }
  | { step: 'done'; result: VaultTransferResult }
  | { step: 'error'; message: string; isExpired: boolean };

/** The move of passwords and keys, of which the page only ever knows names. */
export function useVaultTransfer(localOnly: boolean) {
  const [own, setOwn] = useState<VaultState>({ step: 'start' });
  const [folder, setFolder] = useState('');
  const [selection, setSelection] = useState(emptySelection);
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  // Overrides the view without touching own, which is why transfer tests own and not this value.
  const state: VaultState = localOnly ? { step: 'local_only' } : own;

  /** What comes after the panel has closed is dropped. */
  async function follow<Answer>(asked: Promise<Answer>, then: (answer: Answer) => void) {
    try {
      const answer = await asked;
      if (isOpen.current) then(answer);
    } catch (error) {
      if (!isOpen.current) return;
      // Tested before the general case: a vault that works only locally is a step of its own, not
      // an error.
      if (error instanceof VaultLocalOnly) return setOwn({ step: 'local_only' });
      const known = error instanceof VaultTransferError ? error : null;
      // Replaces the preview, so after an error transfer does nothing until discover has brought a
      // new one. Errors of other types get a general text in place of their own message.
      setOwn({
        step: 'error',
        message: known?.message ?? translate('vault87.err_server'),
        isExpired: known?.code === 'INVALID_PREVIEW_TOKEN',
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
      setOwn({ step: 'discovering' });
      return follow(discoverVault(folder), (preview) => {
        // Each discovery replaces the user's earlier selection with the preset, so no choice from
        // an older preview is carried into the new one.
        setSelection(vaultPresetSelection(preview, 'needed'));
        setOwn({ step: 'preview', preview });
      });
    },

    transfer() {
      // Leaving the preview step also blocks a repeat once the transferring state is rendered; an
      // empty selection sends nothing.
      if (own.step !== 'preview' || vaultSelectionSize(selection) === 0) return;
      const { preview } = own;
      setOwn({ step: 'transferring', preview });
      const request = buildVaultTransferRequest(preview, selection, folder);
      return follow(transferVault(request), (result) => setOwn({ step: 'done', result }));
    },
  };
}

export type VaultTransfer = ReturnType<typeof useVaultTransfer>;
