import { useId } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { parseAmount } from '../formFields';
import { SPEND_LIMIT_FIELDS, type SpendLimitForm } from './spendLimits';

interface SpendLimitFieldsProps {
  form: SpendLimitForm;
  /** The text that explains an empty field. */
  placeholder: string;
  /** The fields whose values are set by environment variables of the server. */
  pinned?: string[];
  onChange: (change: Partial<SpendLimitForm>) => void;
}

/**
 * The value for input that is not a number. The browser does not reveal the typed text, but the
 * form must not count as empty.
 */
const INVALID_NUMBER = 'NaN';

/** The limits per day and per month, in dollars and in tokens. */
export function SpendLimitFields({
  form,
  placeholder,
  pinned = [],
  onChange,
}: SpendLimitFieldsProps) {
  const { t } = useI18n();
  const id = useId();
  return (
    <div className="spend-fields">
      {SPEND_LIMIT_FIELDS.map((field) => {
        const isPinned = pinned.includes(field.id);
        const value = form[field.id];
        const isMoney = field.unit === 'usd';
        return (
          <div key={field.id} className="field">
            <label className="field__label" htmlFor={`${id}-${field.id}`}>
              {t(field.label)}
            </label>
            <span className="spend-fields__control">
              <input
                id={`${id}-${field.id}`}
                type={isMoney ? 'text' : 'number'}
                inputMode={isMoney ? 'decimal' : 'numeric'}
                className="text-input"
                min={0}
                placeholder={placeholder}
                disabled={isPinned}
                aria-invalid={Number.isNaN(parseAmount(value)) || undefined}
                aria-describedby={isPinned ? `${id}-${field.id}-pinned` : undefined}
                value={value === INVALID_NUMBER ? '' : value}
                onChange={({ target }) => {
                  const typed = target.validity.badInput ? INVALID_NUMBER : target.value;
                  onChange({ [field.id]: typed });
                }}
              />
              <span className="spend-fields__unit">{isMoney ? '$' : t('ток.')}</span>
            </span>
            {isPinned && (
              <small id={`${id}-${field.id}-pinned`} className="field__hint">
                {t('Закреплено окружением')}
              </small>
            )}
          </div>
        );
      })}
    </div>
  );
}
