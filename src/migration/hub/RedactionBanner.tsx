import { ShieldCheck } from 'lucide-react';
import type { RedactionReport } from '../../engine/migration/redaction';
import { useI18n } from '../../i18n/I18nProvider';
import './RedactionBanner.css';

interface RedactionBannerProps {
  report?: RedactionReport;
  /** Whether the banner also says that everything except the secrets will be imported. */
  isComplete?: boolean;
  /** Shows a single line without the hint. */
  compact?: boolean;
}

/** Shows how many secrets were removed from an export. */
export function RedactionBanner({
  report,
  isComplete = true,
  compact = false,
}: RedactionBannerProps) {
  const { t } = useI18n();
  const hidden = report?.total_redacted ?? 0;
  const [some, none] = isComplete
    ? ['mig.redacted', 'mig.redacted_none']
    : ['Скрыто секретных ключей: {value0}', 'Секретных ключей не найдено'];
  const classes = [
    'seq82-redact',
    hidden > 0 && 'seq82-redact--hidden',
    compact && 'seq82-redact--compact',
  ];
  return (
    <div className={classes.filter(Boolean).join(' ')} role="status" data-seq82-redaction={hidden}>
      <ShieldCheck aria-hidden="true" />
      <div>
        {isComplete && !compact && (
          <small>{t('Пока ничего не перенесено. После переноса будет так:')}</small>
        )}
        {hidden > 0 ? t(some, { value0: hidden }) : t(none)}
        {hidden > 0 && !compact && <small>{t('mig.redacted_hint')}</small>}
      </div>
    </div>
  );
}
