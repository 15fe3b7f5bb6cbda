/*
 * Renders two controls for one value, the text in `form.dollars`: a row of preset amounts and a
 * field for a custom amount. Picking an amount replaces the text, and typing moves the selection
 * in the row. The period is a separate field of the form and is sent in its own patch.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { TextField } from '../../shell/kit/TextField';
import { USD_CAP_CHOICES } from '../limitSettings';
import { isDollars, parseDollars } from './shareForm';
import type { SheetPartProps } from './sharePlan';
import { ChoiceRow } from './shareSheetRows';

/**
 * Sets the budget in dollars for guests whose answers are paid by Tolva's shared pool, not by the
 * owner's subscription.
 */
export function DollarLimit({ form, change }: Pick<SheetPartProps, 'form' | 'change'>) {
  const { t } = useI18n();
  const { dollars, dollarPeriod, preset } = form;
  // Blank text is not an error, because it stands for no limit. Invalid text goes to the row
  // unparsed, so that "no limit" is not shown as selected while the field reports an error.
  const isInvalid = dollars.trim() !== '' && !isDollars(dollars);
  // Values are strings because the row compares them with the parsed amount turned back into a
  // string: an amount of 10 is selected by '10'.
  const amounts = USD_CAP_CHOICES.map((amount) => ({
    value: String(amount),
    label: `$${amount}`,
    dataAttributes: { 'data-seq85-usd': String(amount) },
  }));
  const none = {
    value: '',
    label: t('seq85.usd_none'),
    dataAttributes: { 'data-seq85-usd': 'none' },
  };
  return (
    <>
      <ChoiceRow
        label={t('seq85.usd_row')}
        options={[...amounts, none]}
        value={isInvalid ? dollars : String(parseDollars(dollars) ?? '')}
        onChange={(amount) => change({ dollars: amount })}
        dataAttributes={{ 'data-seq85-limits': 'usd' }}
      />
      <div className="share-field">
        <TextField
          label={t('seq85.usd_custom_label')}
          placeholder={preset?.id === 'family_full' ? t('Без жёсткого лимита') : '10'}
          inputMode="decimal"
          value={dollars}
          error={isInvalid && t('seq85.usd_custom_invalid')}
          onChange={({ target }) => change({ dollars: target.value })}
          data-r19-cap=""
        />
      </div>
      <ChoiceRow
        hasTabStops
        label={t('Период')}
        options={[
          { value: 'total', label: t('всего') },
          { value: 'monthly', label: t('seq85.period_monthly') },
        ]}
        value={dollarPeriod}
        onChange={(next) => change({ dollarPeriod: next })}
      />
      <p className="share-note">{t('seq85.pool_usd_note')}</p>
    </>
  );
}
