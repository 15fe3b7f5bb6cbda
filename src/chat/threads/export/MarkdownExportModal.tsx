/*
 * Lets the user choose a period and hands it to useExport, which copies or downloads the selected
 * thread. The period lives in the modal and is shown by the presets, the slider and the number
 * field together, so a change in one appears in the others. Changing it also clears results that
 * belonged to the earlier period. If a period holds no messages, the error contains a button that
 * repeats the same action for the whole conversation.
 */
import { Check, Copy, Download, type LucideIcon } from 'lucide-react';
import { useId, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { useThreadName } from '../menu/useThreadName';
import { MAX_DAYS, PERIODS, type Period, parseDays, periodLabel, presetLabel } from './period';
import { type ExportAction, useExport } from './useExport';
import '../../../shell/kit/Field.css';
import './MarkdownExportModal.css';

interface PeriodProps {
  period: Period;
  onChange: (period: Period) => void;
}

function Presets({ period, onChange }: PeriodProps) {
  const { t } = useI18n();
  // Radio buttons with the same name form one group in the document, so a generated name keeps
  // this group apart from others.
  const name = useId();
  // A preset is checked only if it equals the period. With 14 days the matching button is checked,
  // with 12 days none is.
  return (
    <div
      className="markdown-export-463__presets"
      role="radiogroup"
      aria-label={t('Количество дней')}
    >
      {PERIODS.map((preset) => (
        <label key={preset}>
          <input
            type="radio"
            name={name}
            checked={preset === period}
            onChange={() => onChange(preset)}
          />
          {presetLabel(preset)}
        </label>
      ))}
    </div>
  );
}

/** Selects any number of days. */
function DaysSlider({ period, onChange }: PeriodProps) {
  const { t } = useI18n();
  const field = useRef<HTMLInputElement>(null);
  const isAll = period === 'all';
  const label = t('Количество дней');
  // Both inputs get the same limits and value, so they cannot drift apart. For the whole
  // conversation they show 365 and are disabled, while the period itself stays 'all' and the label
  // above says so.
  const range = { min: 1, max: MAX_DAYS, value: isAll ? MAX_DAYS : period, disabled: isAll };
  return (
    <div className={`markdown-export-463__roller${isAll ? ' is-disabled' : ''}`}>
      <div>
        <span>{label}</span>
        <output>{periodLabel(period)}</output>
      </div>
      <div>
        <input
          {...range}
          type="range"
          step={1}
          aria-label={label}
          aria-valuetext={periodLabel(period)}
          onChange={(event) => onChange(parseDays(event.target.value))}
        />
        <input
          {...range}
          ref={field}
          type="number"
          className="text-input"
          inputMode="numeric"
          aria-label={label}
          onChange={(event) => {
            // The field is controlled, so the corrected number replaces the typed text at once:
            // 500 becomes 365, 12.7 becomes 12, and an empty field becomes 1.
            onChange(parseDays(event.target.value));
            // Selects the default value that replaces an empty field, so that the next input
            // overwrites it.
            if (event.target.value === '') setTimeout(() => field.current?.select());
          }}
        />
      </div>
      <div aria-hidden="true">
        <span>{1}</span>
        <span>{MAX_DAYS}</span>
      </div>
    </div>
  );
}

export interface MarkdownExportModalProps {
  onClose: () => void;
}

/** Copies the conversation as Markdown or downloads it as a file. */
export function MarkdownExportModal({ onClose }: MarkdownExportModalProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Without a selected thread both buttons are disabled, as run would return without doing
  // anything.
  const hasThread = useStore(engine, (state) => state.selection !== null);
  const name = useThreadName(engine);
  const [period, setPeriod] = useState<Period>(7);
  const { running, error, empty, success, clearSuccess, run } = useExport(engine);
  // Used by the presets and the slider. Apart from the success message, clearSuccess removes the
  // error about an empty period, because its retry button belongs to the old choice.
  const change = (next: Period) => {
    setPeriod(next);
    clearSuccess();
  };
  // Passes 'all' to run directly, because setPeriod takes effect with the next render and the
  // period in this closure is still the old one. Setting the period as well keeps the controls in
  // line with what is exported.
  const exportAll = (action: ExportAction) => {
    setPeriod('all');
    void run(action, 'all');
  };
  // Both buttons are disabled while either action runs, but the spinner appears only in the one
  // that was pressed.
  const button = (action: ExportAction, Icon: LucideIcon, label: string) => (
    <Button
      variant={action === 'download' ? 'primary' : 'secondary'}
      disabled={!hasThread || running !== null}
      onClick={() => run(action, period)}
    >
      {running === action ? <Spinner /> : <Icon aria-hidden="true" />}
      {label}
    </Button>
  );
  return (
    <AppModal
      title={t('Экспорт диалога')}
      eyebrow={name}
      className="markdown-export-463"
      onClose={onClose}
    >
      <p className="markdown-export-463__about">
        {t('Выберите период. Движок подготовит Markdown с отметками времени и без секретов.')}
      </p>
      <Presets period={period} onChange={change} />
      <DaysSlider period={period} onChange={change} />
      {error && (
        <FormError>
          {error}
          {empty && (
            <Button size="sm" onClick={() => exportAll(empty)}>
              {empty === 'copy' ? t('Скопировать весь диалог') : t('Скачать весь диалог')}
            </Button>
          )}
        </FormError>
      )}
      {success && (
        <p className="markdown-export-463__success" role="status">
          <Check aria-hidden="true" />
          {success}
        </p>
      )}
      <footer className="dialog-actions">
        {button('copy', Copy, t('Копировать .md'))}
        {button('download', Download, t('Скачать .md'))}
      </footer>
    </AppModal>
  );
}
