import { Search, X } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { isComposingKey } from './isComposingKey';
import './SearchLine.css';

interface SearchLineProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  /** The accessible name, and the placeholder by default. */
  label: string;
  value: string;
  /**
   * `isComposing` is true while an input method composes a word. The field must not be replaced
   * then.
   */
  onChange: (value: string, isComposing: boolean) => void;
  /** The accessible name of the button that clears the field. */
  clearLabel?: string;
  onEnter?: () => void;
  dataAttributes?: Record<`data-${string}`, string>;
}

/** A search field without a frame. The bar that contains it sets its style. */
export function SearchLine({
  label,
  onChange,
  clearLabel,
  onEnter,
  dataAttributes,
  className,
  ...rest
}: SearchLineProps) {
  const { t } = useI18n();
  const clearText = clearLabel ?? t('Очистить');
  return (
    <div className={`search-line ${className}`} {...dataAttributes}>
      <Search aria-hidden="true" />
      <input
        type="text"
        placeholder={label}
        aria-label={label}
        autoComplete="off"
        onChange={({ target, nativeEvent }) =>
          onChange(target.value, (nativeEvent as InputEvent).isComposing === true)
        }
        onKeyDown={(event) => {
          const isEnter = event.key === 'Enter' && !isComposingKey(event.nativeEvent);
          if (!onEnter || !isEnter || rest.value.trim() === '') return;
          // Enter may close the sheet with this field, and the button that opened the sheet then
          // gets the focus back. The same key press must not click that button.
          event.preventDefault();
          onEnter();
        }}
        {...rest}
      />
      {rest.value !== '' && (
        <button
          type="button"
          aria-label={clearText}
          title={clearText}
          onClick={({ currentTarget }) => {
            onChange('', false);
            currentTarget.parentElement?.querySelector('input')?.focus();
          }}
        >
          <X aria-hidden="true" />
        </button>
      )}
    </div>
  );
}
