import { Search, X } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { isComposingKey } from './isComposingKey';
import './SearchLine.css';

interface SearchLineProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  /** What is searched: its name for screen readers, and what an empty field says. */
  label: string;
  value: string;
  /** A word that is still being composed must keep its field. */
  onChange: (value: string, isComposing: boolean) => void;
  /** The name of the button that empties the field. */
  clearLabel?: string;
  onEnter?: () => void;
  /** Attributes by which others find the line. */
  marks?: Record<`data-${string}`, string>;
}

/** A field without a frame of its own. The line around it gets its looks from the bar that it stands in. */
export function SearchLine({
  label,
  onChange,
  clearLabel,
  onEnter,
  marks,
  className,
  ...rest
}: SearchLineProps) {
  const { t } = useI18n();
  const clearText = clearLabel ?? t('Очистить');
  return (
    <div className={`search-line ${className}`} {...marks}>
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
          // Else the key would press the button that opened this sheet, which gets the focus back.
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
