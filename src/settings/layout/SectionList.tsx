/*
 * Filters the settings tabs by the search text and the advanced switch, and lists the matches as
 * buttons. Only the search text is kept here; the open tab and the switch belong to the parent and
 * change through its callbacks. One effect lets the "/" key focus the search field from anywhere
 * in the window, and another keeps the current tab in view.
 */
import { ChevronRight } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { SearchField } from '../../shell/kit/SearchField';
import { Switch } from '../../shell/kit/Switch';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { findTabs } from './settingsTabs';
import './SectionList.css';

/**
 * With a null `tab` no button is marked as current; the settings home uses the list this way.
 */
interface SectionListProps {
  /** The open settings tab. */
  tab: string | null;
  isAdvanced: boolean;
  onAdvanced: (isAdvanced: boolean) => void;
  onTab: (tab: string) => void;
}

/**
 * `closest` also looks at ancestors, so a key pressed in an element nested inside an editable one
 * counts as typing. A target that is not an element, such as the document, gives false.
 */
const isTextField = (target: EventTarget | null) =>
  target instanceof Element &&
  target.closest('input, textarea, select, [contenteditable]:not([contenteditable="false"])') !==
    null;

/** Lists all settings tabs, with a search field and a switch for the advanced ones. */
export function SectionList({ tab, isAdvanced, onAdvanced, onTab }: SectionListProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const providers = useStore(engine, (state) => state.instances.length);
  const [query, setQuery] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLElement>(null);
  // Worked out on each render, so typing, the switch and a change of language all take effect at
  // once.
  const tabs = findTabs({ query, isAdvanced, translate: t });

  useEffect(() => {
    const focusSearch = (event: KeyboardEvent) => {
      // Combinations with Meta, Ctrl or Alt are left to the browser. Shift is let through, as some
      // keyboard layouts need it to type "/".
      if (event.key !== '/' || event.metaKey || event.ctrlKey || event.altKey) return;
      if (isTextField(event.target)) return;
      // Without this the slash would be typed into the field that has just received the focus.
      event.preventDefault();
      field.current?.focus();
    };
    // Subscribing once is enough: the handler reads nothing but the event and a ref, so it can't
    // hold outdated state.
    window.addEventListener('keydown', focusSearch);
    return () => window.removeEventListener('keydown', focusSearch);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the entry of the page that has just opened
  useEffect(() => {
    // The list is absent while no tab matches, and no entry is current when `tab` is null; both
    // cases end quietly here. `nearest` moves nothing if the entry is already in view.
    list.current
      ?.querySelector('[aria-current]')
      ?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [tab]);

  return (
    <div className="settings-sections">
      <SearchField
        ref={field}
        label={t('Найти настройку')}
        value={query}
        onChange={setQuery}
        hint="/"
      />
      {tabs.length === 0 ? (
        <p className="settings-sections__none">{t('Раздел не найден. Измените запрос.')}</p>
      ) : (
        <nav ref={list} aria-label={t('Разделы настроек')}>
          {tabs.map(({ id, label, Icon }) => (
            <button
              key={id}
              type="button"
              className="settings-sections__tab"
              data-entry={`tab ${id}`}
              aria-current={id === tab ? 'page' : undefined}
              onClick={() => onTab(id)}
            >
              <Icon aria-hidden="true" />
              <span>{t(label)}</span>
              {id === 'ai' && (
                <small role="img" aria-label={t('Провайдеров: {value0}', { value0: providers })}>
                  {providers}
                </small>
              )}
              <ChevronRight aria-hidden="true" />
            </button>
          ))}
        </nav>
      )}
      <div className="settings-sections__advanced">
        <span>
          {t('Продвинутый режим')}
          <small>
            {isAdvanced
              ? t('Все провайдеры, серверы, голос и помощники')
              : t('Только то, что нужно для начала')}
          </small>
        </span>
        <Switch label={t('Продвинутый режим')} checked={isAdvanced} onChange={onAdvanced} />
      </div>
    </div>
  );
}
