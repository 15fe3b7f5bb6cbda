import { ShieldCheck } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { VAULT_PROVIDER_LABELS, type VaultTransferResult } from './vaultRecords';

interface VaultReportProps {
  result: VaultTransferResult;
  onAgain: () => void;
}

/** The result of the transfer: how many items were copied, and how many were skipped. */
export function VaultReport({ result, onAgain }: VaultReportProps) {
  const { t } = useI18n();
  const { transferred, grants_merged: grants, skipped } = result;
  const keptProviders = skipped.already_connected_providers.map(
    (one) => VAULT_PROVIDER_LABELS[one],
  );
  const lines: [text: string, value: number | string][] = [
    ['vault87.done_grants', grants.logins + grants.secrets],
    ['vault87.done_conflict', skipped.conflict_not_confirmed],
    ['vault87.done_unmapped', skipped.unmapped_bots],
    ['vault87.done_missing', skipped.missing_in_source_count],
    ['vault87.done_providers_kept', keptProviders.join(', ')],
    ['vault87.done_new_vault', Number(result.target_key_created)],
  ];
  const visibleLines = lines.filter(([, value]) => value);
  const counts = [
    transferred.logins,
    transferred.secrets,
    transferred.providers.length,
    skipped.newer_or_equal,
    skipped.missing_in_source_count,
  ];
  return (
    <div className="seq87-report" data-seq87-report={counts.join('/')}>
      <h4>{t('vault87.done_title')}</h4>
      <p role="status">
        {t('vault87.done_body', {
          value0: transferred.logins,
          value1: transferred.secrets,
          value2: transferred.providers.length,
          value3: skipped.newer_or_equal,
        })}
      </p>
      <p className="seq87-safety">
        <ShieldCheck aria-hidden="true" />
        {t('vault87.done_private')}
      </p>
      {visibleLines.length > 0 && (
        <ul>
          {visibleLines.map(([text, value]) => (
            <li key={text}>{t(text, { value0: value })}</li>
          ))}
        </ul>
      )}
      <p>{t('vault87.reconnect_note')}</p>
      <Button className="r20a-btn r20a-btn--sm" size="sm" onClick={onAgain}>
        {t('vault87.again')}
      </Button>
    </div>
  );
}
