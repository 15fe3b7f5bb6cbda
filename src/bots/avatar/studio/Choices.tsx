import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from 'react';
import { radioGroupArrowKeys } from '../../../shell/kit/radioKeys';

type Marks = Record<`data-${string}`, string | undefined>;

interface ChoicesProps<T extends string> {
  label: string;
  items: readonly T[];
  chosen: T | null;
  onChoose: (item: T) => void;
  /** What stands in the button of an item. */
  children: (item: T) => ReactNode;
  /** Its name where the content does not say it. */
  name?: (item: T) => string;
  marks?: Marks;
  itemMark: `data-${string}`;
  className: string;
  itemClass: string;
  itemStyle?: (item: T) => CSSProperties;
  areTabs?: boolean;
}

/** A row that is swiped sideways starts at its chosen button. */
function showChosen(row: HTMLElement): void {
  const chosen = row.querySelector('.is-active')?.getBoundingClientRect();
  if (!chosen || row.scrollWidth <= row.clientWidth) return;
  const { left, width } = row.getBoundingClientRect();
  row.scrollLeft += chosen.left + chosen.width / 2 - (left + width / 2);
}

/**
 * One of several things to see. The tab key stops at the chosen one, arrows reach the others. They
 * only move the focus: a choice may replace a picture that took some work.
 */
export function Choices<T extends string>({
  label,
  items,
  chosen,
  onChoose,
  children,
  name,
  marks,
  itemMark,
  className,
  itemClass,
  itemStyle,
  areTabs = false,
}: ChoicesProps<T>) {
  const group = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (group.current) showChosen(group.current);
  }, []);
  const stop = items.find((item) => item === chosen) ?? items[0];
  return (
    // biome-ignore-start lint/a11y: the role is one of two, and both allow all of this
    <div
      ref={group}
      className={className}
      role={areTabs ? 'tablist' : 'radiogroup'}
      aria-label={label}
      onKeyDown={radioGroupArrowKeys}
      {...marks}
    >
      {/* biome-ignore-end lint/a11y: up to here */}
      {items.map((item) => {
        const isChosen = item === chosen;
        return (
          <button
            key={item}
            type="button"
            role={areTabs ? 'tab' : 'radio'}
            // Screens and tests know either name.
            className={isChosen ? `${itemClass} is-active is-selected` : itemClass}
            style={itemStyle?.(item)}
            tabIndex={item === stop ? 0 : -1}
            aria-label={name?.(item)}
            title={name?.(item)}
            {...(areTabs ? { 'aria-selected': isChosen } : { 'aria-checked': isChosen })}
            {...{ [itemMark]: item }}
            onClick={() => onChoose(item)}
          >
            {children(item)}
          </button>
        );
      })}
    </div>
  );
}
