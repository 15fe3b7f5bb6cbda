import { CircleCheck } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { ModalLayer } from '../../shell/kit/ModalLayer';
import type { CloudChoice, ImportSession } from '../service/types';
import { CloudChoices } from './CloudChoices';
import { formatTransferSize, maskAccountId } from './cloudFormat';
import { HubStep } from './HubStep';
import { type CloudTransferInput, useCloudTransfer } from './useCloudTransfer';
import './CloudTransferModal.css';

interface CloudSummaryProps {
  choice: CloudChoice;
  prepared: Awaited<ReturnType<ImportSession['prepareCloud']>>;
  targetText: string | null;
}

/** Summarizes what will be sent to the cloud, before the user confirms it. */
function CloudSummary({ choice, prepared, targetText }: CloudSummaryProps) {
  const { t, language } = useI18n();
  const { cards, messages, strippedExcerpts, bytes } = prepared;
  return (
    <>
      <h3>{t('mig.cloud_confirm_title')}</h3>
      <ul className="seq83-cloud__facts">
        <li>{targetText}</li>
        <li>
          {choice.includePassport
            ? t('mig.cloud_confirm_passport', { value0: cards })
            : t('mig.cloud_confirm_no_passport')}
        </li>
        <li>{t('mig.cloud_confirm_chats', { value0: choice.threadIds.size, value1: messages })}</li>
        <li data-seq83-confirm-quotes={strippedExcerpts}>{t('mig.cloud_quotes_note')}</li>
        <li>{t('mig.cloud_size', { value0: formatTransferSize(bytes, language) })}</li>
      </ul>
      <p>{t('mig.cloud_confirm_safe')}</p>
    </>
  );
}

interface CloudTransferModalProps extends CloudTransferInput {
  botName: string;
  onClose: () => void;
}

/**
 * Copies an imported agent to the user's cloud account. The user selects its chats and its
 * memory.
 */
export function CloudTransferModal({ botName, onClose, ...input }: CloudTransferModalProps) {
  const { t } = useI18n();
  const transfer = useCloudTransfer(input);
  const { target, targetState, choice, prepared, sent, running, error } = transfer;
  const isBusy = running !== null;
  const agent = input.session.document.agents.find((one) => one.source_agent_id === input.agentId);
  const screen = sent ? 'sent' : prepared ? 'confirm' : 'choose';
  const hasChoice = choice.includePassport || choice.threadIds.size > 0;

  const targetText = {
    loading: () => t('mig.cloud_target_loading'),
    missing: () => t('mig.cloud_target_missing'),
    error: () => transfer.targetError,
    ok: () =>
      t('mig.cloud_target', {
        value0: target?.workspace_label || t('mig.cloud_workspace_default'),
        value1: maskAccountId(target?.account_id ?? ''),
      }),
  }[targetState]();

  const footers = {
    choose: (
      <>
        <Button variant="ghost" disabled={isBusy} onClick={onClose}>
          {t('mig.back')}
        </Button>
        <Button
          variant="primary"
          disabled={isBusy || targetState !== 'ok' || !agent || !hasChoice}
          onClick={transfer.prepare}
        >
          {t('mig.cloud_next')}
        </Button>
      </>
    ),
    confirm: (
      <>
        <Button variant="ghost" disabled={isBusy} onClick={transfer.editChoice}>
          {t('mig.cloud_change')}
        </Button>
        <Button variant="primary" disabled={isBusy} onClick={transfer.send}>
          {t(running === 'send' ? 'mig.cloud_sending' : 'mig.cloud_send')}
        </Button>
      </>
    ),
    sent: (
      <>
        <Button variant="ghost" onClick={transfer.startAgain}>
          {t('mig.cloud_again')}
        </Button>
        <Button variant="primary" onClick={onClose}>
          {t('mig.finish')}
        </Button>
      </>
    ),
  };

  return (
    <ModalLayer
      title={t('mig.cloud_title')}
      onClose={onClose}
      wide
      testId="seq83-cloud-transfer"
      isBusy={running === 'send'}
      footer={footers[screen]}
    >
      <div
        className="seq83-cloud"
        data-seq83-cloud-screen={screen}
        data-seq83-cloud-target={targetState}
      >
        <HubStep
          key={screen}
          onBack={screen === 'confirm' ? () => void (isBusy || transfer.editChoice()) : undefined}
        >
          <header>
            <h2>{botName}</h2>
            <p>{t('mig.cloud_sub')}</p>
            {targetText && <p role={targetState === 'error' ? 'alert' : 'status'}>{targetText}</p>}
          </header>
          {screen === 'choose' && <CloudChoices transfer={transfer} agent={agent} />}
          {screen === 'confirm' && prepared && (
            <CloudSummary choice={choice} prepared={prepared} targetText={targetText} />
          )}
          {sent && (
            <div className="seq83-cloud__sent" role="status">
              <CircleCheck aria-hidden="true" />
              <div>
                <h3>{t(sent.isRepeat ? 'mig.cloud_sent_repeat' : 'mig.cloud_sent')}</h3>
                <p>{t('mig.cloud_sent_counts', { value0: sent.added, value1: sent.unchanged })}</p>
              </div>
            </div>
          )}
        </HubStep>
        {error && <FormError key={error}>{error}</FormError>}
      </div>
    </ModalLayer>
  );
}
