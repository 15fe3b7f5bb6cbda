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

const kinds: Record<SuggestionKind, { title: string; Icon: LucideIcon }> = {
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

const signs = { command: '/', skill: '/', bot: '@', file: '' };

interface SuggestionListProps {
  id: string;
  kind: SuggestionKind;
  items: SuggestionItem[];
  activeIndex: number;
  onActivate: (index: number) => void;
  onTake: (item: SuggestionItem) => void;
}

/** The suggestions above the text field. The focus stays in the field, which names the active one. */
export function SuggestionList({
  id,
  kind,
  items,
  activeIndex,
  onActivate,
  onTake,
}: SuggestionListProps) {
  const { t } = useI18n();
  const popUp = useRef<HTMLDivElement>(null);
  const { Icon: KindIcon, title } = kinds[kind];

  useLayoutEffect(() => {
    const element = popUp.current;
    if (!element) return;
    // The field below grows with its text, and a phone's keyboard leaves little above it. The name of
    // the chat and the ways out of it stay in reach.
    const measure = () => {
      const heading = document.querySelector('.chat-heading--floating')?.getBoundingClientRect();
      const top = Math.max(window.visualViewport?.offsetTop ?? 0, heading?.bottom ?? 0);
      const room = element.getBoundingClientRect().bottom - top;
      element.style.setProperty('--room', `${Math.round(room)}px`);
    };
    measure();
    element.querySelector('[aria-selected="true"]')?.scrollIntoView?.({ block: 'nearest' });
    // What is suggested above the field leaves with the first letter.
    const composer = element.closest('.composer-wrap');
    if (!composer) return;
    const observer = new ResizeObserver(measure);
    observer.observe(composer);
    return () => observer.disconnect();
  });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press beside the suggestions keeps the focus in the field, too
    <div
      ref={popUp}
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
                // Only a pointer that moves: the list may open under one that lies still.
                onMouseMove={() => !isActive && onActivate(index)}
                onClick={() => onTake(item)}
              >
                <GroupIcon className="composer-pop-seq62__icon" aria-hidden="true" />
                <span className="composer-pop-seq62__label">
                  {signs[group]}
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
