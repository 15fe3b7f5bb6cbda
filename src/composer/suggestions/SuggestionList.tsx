import {
  AtSign,
  Bot,
  File,
  type LucideIcon,
  Sparkles,
  SquareSlash,
  SquareTerminal,
} from 'lucide-react';
import { Fragment, useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { SuggestionItem, SuggestionKind } from './types';
import './SuggestionList.css';

const headings: Record<SuggestionKind, { title: string; Icon: LucideIcon }> = {
  '/': { title: 'Команды и навыки', Icon: SquareSlash },
  '@': { title: 'Боты и файлы', Icon: AtSign },
};

export const SUGGESTION_GROUP_LABELS: Record<SuggestionItem['group'], string> = {
  command: 'Команды',
  skill: 'Навыки',
  bot: 'Боты',
  file: 'Файлы',
};

const groupIcons: Record<SuggestionItem['group'], LucideIcon> = {
  command: SquareTerminal,
  skill: Sparkles,
  bot: Bot,
  file: File,
};

const prefixes = { command: '/', skill: '/', bot: '@', file: '' };

interface SuggestionListProps {
  id: string;
  kind: SuggestionKind;
  items: SuggestionItem[];
  activeIndex: number;
  onActivate: (index: number) => void;
  onSelect: (item: SuggestionItem) => void;
}

/**
 * The list of suggestions above the text field. The focus stays in the field, which refers to the
 * active option with `aria-activedescendant`.
 */
export function SuggestionList({
  id,
  kind,
  items,
  activeIndex,
  onActivate,
  onSelect,
}: SuggestionListProps) {
  const { t } = useI18n();
  const popover = useRef<HTMLDivElement>(null);
  const { Icon: KindIcon, title } = headings[kind];

  useLayoutEffect(() => {
    const element = popover.current;
    if (!element) return;
    // Limits the height to the space below the chat header. The space shrinks when the text field
    // grows or the on-screen keyboard opens.
    const measure = () => {
      const heading = document.querySelector('.chat-heading--floating')?.getBoundingClientRect();
      const top = Math.max(window.visualViewport?.offsetTop ?? 0, heading?.bottom ?? 0);
      const availableHeight = element.getBoundingClientRect().bottom - top;
      element.style.setProperty('--room', `${Math.round(availableHeight)}px`);
    };
    measure();
    element.querySelector('[aria-selected="true"]')?.scrollIntoView?.({ block: 'nearest' });
    // The elements above the text field, such as prompt suggestions, disappear when the user
    // types. That changes the available height.
    const composer = element.closest('.composer-wrap');
    if (!composer) return;
    const observer = new ResizeObserver(measure);
    observer.observe(composer);
    return () => observer.disconnect();
  });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the handler only keeps the focus in the text field
    <div
      ref={popover}
      className="composer-pop-seq62"
      data-composer-pop-seq62={kind}
      onMouseDown={(event) => event.preventDefault()}
    >
      <div className="composer-pop-seq62__head" aria-hidden="true">
        <KindIcon />
        <span>{t(title)}</span>
        {['↑↓', 'Enter', 'Esc'].map((key) => (
          <kbd key={key}>{key}</kbd>
        ))}
      </div>
      <div id={id} className="composer-pop-seq62__list" role="listbox" aria-label={t(title)}>
        {items.map((item, index) => {
          const { group, label, hint } = item;
          const GroupIcon = groupIcons[group];
          const isActive = index === activeIndex;
          return (
            <Fragment key={item.id}>
              {group !== items[index - 1]?.group && (
                <div className="composer-pop-seq62__group" aria-hidden="true">
                  {t(SUGGESTION_GROUP_LABELS[group])}
                </div>
              )}
              <button
                type="button"
                id={`${id}-opt-${index}`}
                className={`composer-pop-seq62__item${isActive ? ' is-active' : ''}`}
                role="option"
                tabIndex={-1}
                aria-selected={isActive}
                data-composer-pop-item-seq62={group}
                // `mouseenter` would also fire when the list opens under a pointer that does not
                // move.
                onMouseMove={() => !isActive && onActivate(index)}
                onClick={() => onSelect(item)}
              >
                <GroupIcon className="composer-pop-seq62__icon" aria-hidden="true" />
                <span className="composer-pop-seq62__label">
                  {prefixes[group]}
                  {label}
                </span>
                {hint && <span className="composer-pop-seq62__hint">{hint}</span>}
              </button>
            </Fragment>
          );
        })}
      </div>
    </div>
  );
}
