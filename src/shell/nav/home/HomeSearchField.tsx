import { Search, X } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';

interface HomeSearchFieldProps {
  query: string;
  onQuery: (query: string) => void;
  onSearchEverywhere?: () => void;
  /** Whether it takes the focus when it appears. */
  takesFocus: boolean;
}

/** The dock's field, where the phone layout has one. */
const findDockField = () => document.querySelector<HTMLElement>('[data-mv4-dock-search] input');

export function HomeSearchField({
  query,
  onQuery,
  onSearchEverywhere,
  takesFocus,
}: HomeSearchFieldProps) {
  const { t } = useI18n();
  const field = useRef<HTMLInputElement>(null);
  const takesFocusAtOnce = useRef(takesFocus);

  useLayoutEffect(() => {
    const input = field.current;
    if (!input) return;
    if (takesFocusAtOnce.current) {
      input.focus({ preventScroll: true });
      // Typing goes on behind the letter that brought the field up.
      input.setSelectionRange(input.value.length, input.value.length);
    }
    return () => {
      if (document.activeElement === input) findDockField()?.focus({ preventScroll: true });
    };
  }, []);

  return (
    <div className="r18-search-field" data-r18-home-search="">
      <Search aria-hidden="true" />
      <input
        ref={field}
        type="text"
        value={query}
        placeholder={t('Поиск по ботам и сообщениям')}
        aria-label={t('Поиск по ботам и сообщениям')}
        autoComplete="off"
        enterKeyHint="search"
        data-r18-autofocus=""
        onChange={(event) => onQuery(event.target.value)}
        onKeyDown={(event) => {
          const isEnter = event.key === 'Enter' && !event.nativeEvent.isComposing;
          if (!isEnter || query.trim() === '') return;
          // Else the key would press the button that opened this sheet, which gets the focus back.
          event.preventDefault();
          onSearchEverywhere?.();
        }}
      />
      {query !== '' && (
        <button
          type="button"
          aria-label={t('Очистить')}
          onClick={() => {
            onQuery('');
            field.current?.focus();
          }}
        >
          <X aria-hidden="true" />
        </button>
      )}
    </div>
  );
}
