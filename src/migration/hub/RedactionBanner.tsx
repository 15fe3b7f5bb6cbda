import { ShieldCheck } from 'lucide-react';
import type { RedactionReport } from '../../engine/migration/redaction';
import { useI18n } from '../../i18n/I18nProvider';
import './RedactionBanner.css';

interface RedactionBannerProps {
  report?: RedactionReport;
  /** Whether everything else comes; otherwise the banner speaks of secrets alone. */
  isWhole?: boolean;
  /** One line, once all has come and the rest has been said before. */
  compact?: boolean;
}

/** Says how many secrets were taken out of an export. */
export function RedactionBanner({ report, isWhole = true, compact = false }: RedactionBannerProps) {
  const { t } = useI18n();
  const hidden = report?.total_redacted ?? 0;
  const [some, none] = isWhole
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
        {isWhole && !compact && (
          <small>{t('Пока ничего не перенесено. После переноса будет так:')}</small>
        )}
        {hidden > 0 ? t(some, { value0: hidden }) : t(none)}
        {hidden > 0 && !compact && <small>{t('mig.redacted_hint')}</small>}
      </div>
    </div>
  );
}
