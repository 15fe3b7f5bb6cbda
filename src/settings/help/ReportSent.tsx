/*
 * Confirms a sent report and offers its number for copying when there is one.
 */
import { useCopy } from '../../content/useCopy';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { ReportResult } from './reports';

interface ReportSentProps {
  /**
   * Narrowed to the successful variant, so the id and the duplicate flag can be read without
   * checking `ok` again. The caller must have checked it.
   */
  result: Extract<ReportResult, { ok: true }>;
  onClose: () => void;
}

export function ReportSent({ result, onClose }: ReportSentProps) {
  const { t } = useI18n();
  const { isCopied, copy } = useCopy();
  // A duplicate is still a success and differs only in the message. Without a `reportId` the whole
  // number block is left out, so there is never a copy button with nothing to copy.
  const { reportId, deduplicated } = result;
  return (
    <div className="report831">
      <p role="status">
        {deduplicated
          ? t('Такой отчёт уже есть — мы добавили ваш случай к нему.')
          : t('Спасибо! Отчёт отправлен.')}
      </p>
      {reportId && (
        <div className="report831__id">
          <span>{t('Номер отчёта')}</span>
          <code>{reportId}</code>
          <Button
            size="sm"
            aria-label={t('Скопировать номер отчёта')}
            onClick={() => copy(reportId)}
          >
            {isCopied ? t('Скопировано') : t('Копировать')}
          </Button>
        </div>
      )}
      <footer className="dialog-actions">
        <Button variant="primary" onClick={onClose}>
          {t('Готово')}
        </Button>
      </footer>
    </div>
  );
}
