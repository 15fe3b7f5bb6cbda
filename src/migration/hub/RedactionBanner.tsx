import { ShieldCheck } from 'lucide-react';
import type { RedactionReport } from '../../engine/migration/redaction';
import { useI18n } from '../../i18n/I18nProvider';
import './RedactionBanner.css';

interface RedactionBannerProps {
  report?: RedactionReport;
  /** One line, where the rest has been said before. */
  compact?: boolean;
}

/** Says how many secrets were taken out of an export. */
export function RedactionBanner({ report, compact = false }: RedactionBannerProps) {
  const { t } = useI18n();
  const hidden = report?.total_redacted ?? 0;
  const classes = [
    'seq82-redact',
    hidden > 0 && 'seq82-redact--hidden',
    compact && 'seq82-redact--compact',
  ];
  return (
    <div className={classes.filter(Boolean).join(' ')} role="status" data-seq82-redaction={hidden}>
      <ShieldCheck aria-hidden="true" />
      <div>
        {hidden > 0 ? t('mig.redacted', { value0: hidden }) : t('mig.redacted_none')}
        {hidden > 0 && !compact && <small>{t('mig.redacted_hint')}</small>}
      </div>
    </div>
  );
}
