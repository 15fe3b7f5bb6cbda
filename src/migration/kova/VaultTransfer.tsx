import { ArrowLeft, KeyRound, LoaderCircle, LockKeyhole } from 'lucide-react';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { autofillOffField } from '../../content/forms/autofillFields';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { TextField } from '../../shell/kit/TextField';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useInheritFocus } from '../../shell/kit/useInheritFocus';
import type { CreatedBot } from '../service/types';
import { useVaultTransfer } from './useVaultTransfer';
import { VaultPreview } from './VaultPreview';
import { VaultReport } from './VaultReport';
import '../hub/marks.css';
import './VaultTransfer.css';

interface VaultTransferProps {
  /** The bots that were imported from Kova. */
  tolvaBots: CreatedBot[];
  /** True if the engine cannot read the data of Kova. */
  localOnly: boolean;
}

/**
 * Copies logins and secrets from the vault of Kova to the Vault of Tolva, without showing their
 * values.
 */
function VaultTransferPanel({
  tolvaBots,
  localOnly,
  onBack,
}: VaultTransferProps & { onBack: () => void }) {
  const { t } = useI18n();
  const transfer = useVaultTransfer(localOnly);
  const { state, folder, setFolder, discover } = transfer;
  const { step } = state;
  const part = useFocusAfterBusy<HTMLElement>(step === 'discovering' || step === 'transferring');
  useInheritFocus(part);
  const retryLabel =
    state.step === 'error' ? (state.isExpired ? 'vault87.again' : 'vault87.retry') : null;
  return (
    <section
      ref={part}
      tabIndex={-1}
      className="seq87"
      aria-label={t('vault87.title')}
      data-seq87-vault={step}
    >
      <header>
        <Button className="r20a-btn r20a-btn--sm" size="sm" variant="ghost" onClick={onBack}>
          <ArrowLeft aria-hidden="true" />
          {t('vault87.back')}
        </Button>
        <h3>
          <KeyRound aria-hidden="true" />
          {t('vault87.title')}
        </h3>
      </header>
      <div className="seq87-safety" role="note">
        <LockKeyhole aria-hidden="true" />
        <p>
          <strong>{t('vault87.safety_title')}</strong> {t('vault87.safety_body')}
        </p>
      </div>
      {step === 'local_only' && (
        <div>
          <strong>{t('vault87.local_only_title')}</strong>
          <p>{t('vault87.local_only_body')}</p>
        </div>
      )}
      {(step === 'start' || step === 'error') && (
        <>
          <TextField
            {...autofillOffField('kova-vault-folder')}
            label={t('vault87.folder_label')}
            hint={t('vault87.folder_hint')}
            value={folder}
            onChange={({ target }) => setFolder(target.value)}
          />
          {state.step === 'error' && (
            <FormError className="form-error seq82-error">{state.message}</FormError>
          )}
          <Button className="r20a-btn r20a-btn--go" variant="primary" onClick={discover}>
            {t(retryLabel ?? 'vault87.discover')}
          </Button>
        </>
      )}
      {step === 'discovering' && (
        <p role="status" className="seq87-wait">
          <LoaderCircle aria-hidden="true" className="seq82-spin" />
          {t('vault87.discovering')}
        </p>
      )}
      {(state.step === 'preview' || state.step === 'transferring') && (
        <VaultPreview
          transfer={transfer}
          preview={state.preview}
          isBusy={state.step === 'transferring'}
          tolvaBots={tolvaBots}
        />
      )}
      {state.step === 'done' && <VaultReport result={state.result} onAgain={discover} />}
    </section>
  );
}

export function VaultTransferEntryCard(props: VaultTransferProps) {
  const { t } = useI18n();
  const [isOpen, setOpen] = useState(false);
  const openButton = useRef<HTMLButtonElement>(null);
  const close = () => {
    flushSync(() => setOpen(false));
    openButton.current?.focus();
  };
  return (
    <div className="seq87-entry" data-seq87-entry={isOpen ? 'open' : 'closed'}>
      {isOpen ? (
        <VaultTransferPanel {...props} onBack={close} />
      ) : (
        <>
          <KeyRound aria-hidden="true" />
          <div>
            <h3>{t('vault87.entry_title')}</h3>
            <p>{t('vault87.entry_lead')}</p>
            <Button
              ref={openButton}
              className="r20a-btn r20a-btn--sm"
              size="sm"
              onClick={() => setOpen(true)}
            >
              {t('vault87.entry_button')}
            </Button>
          </div>
        </>
      )}
    </div>
  );
}
