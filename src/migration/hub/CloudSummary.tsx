import { useI18n } from '../../i18n/I18nProvider';
import type { CloudChoice, ImportSession } from '../service/types';
import { formatTransferSize } from './cloudFormat';

interface CloudSummaryProps {
  choice: CloudChoice;
  prepared: Awaited<ReturnType<ImportSession['prepareCloud']>>;
  targetText: string | null;
}

/** Summarizes what will be sent to the cloud, before the user confirms it. */
export function CloudSummary({ choice, prepared, targetText }: CloudSummaryProps) {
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
