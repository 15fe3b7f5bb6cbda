import { useI18n } from '../../../i18n/I18nProvider';
import { uiLocale } from '../../../i18n/translate';
import { TextField } from '../../../shell/kit/TextField';
import { useWidgetForm } from './WidgetForm';
import type { WidgetPartProps } from './WidgetNodeView';
import { fieldName, scalarText, widgetTextProp } from './widgetProps';

/**
 * Returns the time zone that the bot requested, or the device's own if the browser does not know
 * it.
 */
export function readTimeZone(requested: unknown): string {
  const timeZone = typeof requested === 'string' && requested ? requested : undefined;
  try {
    return new Intl.DateTimeFormat('en', { timeZone }).resolvedOptions().timeZone;
  } catch {
    return new Intl.DateTimeFormat('en').resolvedOptions().timeZone;
  }
}

/** An example date for the hint, which shows the date format and the time zone. */
const SAMPLE_DATE = Date.UTC(2026, 0, 1, 12);

export function WidgetDateTimeField({ node }: WidgetPartProps) {
  const { t } = useI18n();
  const { values, isDisabled, setValue } = useWidgetForm();
  const isDay = node.type.toLowerCase() === 'daypicker';
  const name = fieldName(node, isDay ? 'date' : 'time');
  const value = scalarText(values[name]);
  const zone = readTimeZone(node.props.timeZone);
  return (
    <TextField
      type={isDay ? 'date' : 'time'}
      className="widget-moment"
      label={widgetTextProp(node, 'label') || t(isDay ? 'Выберите дату' : 'Выберите время')}
      hint={`${new Date(SAMPLE_DATE).toLocaleDateString(uiLocale(), { dateStyle: 'medium', timeZone: zone })} · ${zone}`}
      value={value}
      disabled={isDisabled}
      onChange={(event) => setValue(name, event.target.value)}
    />
  );
}
