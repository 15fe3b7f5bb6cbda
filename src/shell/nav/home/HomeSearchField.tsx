import { useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { SearchLine } from '../../kit/SearchLine';

interface HomeSearchFieldProps {
  query: string;
  onQuery: (query: string) => void;
  onSearchEverywhere?: () => void;
  /** Whether the field takes the focus when it appears. */
  takesFocus: boolean;
}

/**
 * Finds the search field of the dock, the bar at the lower edge. Only the compact phone layout
 * has it.
 */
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
      // If a typed letter has opened this field, the cursor must be after that letter.
      input.setSelectionRange(input.value.length, input.value.length);
    }
    return () => {
      if (document.activeElement === input) findDockField()?.focus({ preventScroll: true });
    };
  }, []);

  return (
    <SearchLine
      ref={field}
      className="r18-search-field"
      dataAttributes={{ 'data-r18-home-search': '' }}
      label={t('Поиск по ботам и сообщениям')}
      enterKeyHint="search"
      data-r18-autofocus=""
      value={query}
      onChange={onQuery}
      onEnter={onSearchEverywhere}
    />
  );
}
