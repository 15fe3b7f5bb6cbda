import type { TextareaHTMLAttributes } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { selectText } from './selectText';
import './LinkField.css';

interface LinkFieldProps extends TextareaHTMLAttributes<HTMLTextAreaElement> {
  url: string;
}

/** A read-only link that is shown in full and selected, so that the user can copy it by hand. */
export function LinkField({ url, className = '', ...rest }: LinkFieldProps) {
  const { t } = useI18n();
  return (
    <textarea
      aria-label={t('Ссылка')}
      {...rest}
      key={url}
      ref={selectText}
      className={`text-input link-field ${className}`.trim()}
      readOnly
      rows={1}
      value={url}
      onFocus={(event) => event.target.select()}
    />
  );
}
