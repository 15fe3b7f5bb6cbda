import { ShieldCheck } from 'lucide-react';
import { isCutShort } from '../../engine/migration/coverage';
import type { MigrationDocument } from '../../engine/migration/document';
import type { RedactionReport } from '../../engine/migration/redaction';
import { useI18n } from '../../i18n/I18nProvider';
import './RedactionBanner.css';

interface RedactionBannerProps {
  report?: RedactionReport;
  /** Where it says that something is missing, nobody reads that all has come. */
  coverage?: MigrationDocument['coverage'];
  /** One line, where the rest has been said before. */
  compact?: boolean;
}

/** Says how many secrets were taken out of an export. */
export function RedactionBanner({ report, coverage, compact = false }: RedactionBannerProps) {
  const { t } = useI18n();
  const hidden = report?.total_redacted ?? 0;
  const isWhole = !coverage || !isCutShort(coverage.categories);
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
        {hidden > 0 ? t(some, { value0: hidden }) : t(none)}
        {hidden > 0 && !compact && <small>{t('mig.redacted_hint')}</small>}
      </div>
    </div>
  );
}
