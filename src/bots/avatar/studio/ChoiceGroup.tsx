import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from 'react';
import { radioGroupArrowKeys } from '../../../shell/kit/radioKeys';

type DataAttributes = Record<`data-${string}`, string | undefined>;

interface ChoiceGroupProps<T extends string> {
  label: string;
  items: readonly T[];
  chosen: T | null;
  onChoose: (item: T) => void;
  children: (item: T) => ReactNode;
  /** The accessible name of an item whose content has no text. */
  name?: (item: T) => string;
  dataAttributes?: DataAttributes;
  itemAttribute: `data-${string}`;
  className: string;
  itemClass: string;
  itemStyle?: (item: T) => CSSProperties;
  isTabList?: boolean;
}

/** Centres the chosen button in a row that scrolls sideways. */
function scrollToChosen(row: HTMLElement): void {
  const chosen = row.querySelector('.is-active')?.getBoundingClientRect();
  if (!chosen || row.scrollWidth <= row.clientWidth) return;
  const { left, width } = row.getBoundingClientRect();
  row.scrollLeft += chosen.left + chosen.width / 2 - (left + width / 2);
}

/**
 * A radio group or tab list. The Tab key focuses the chosen item, the arrow keys only move the
 * focus. They do not select, because a selection may discard an edited picture.
 */
export function ChoiceGroup<T extends string>({
  label,
  items,
  chosen,
  onChoose,
  children,
  name,
  dataAttributes,
  itemAttribute,
  className,
  itemClass,
  itemStyle,
  isTabList = false,
}: ChoiceGroupProps<T>) {
  const group = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (group.current) scrollToChosen(group.current);
  }, []);
  const focusableItem = items.find((item) => item === chosen) ?? items[0];
  return (
    // biome-ignore-start lint/a11y: both possible roles allow these attributes
    <div
      ref={group}
      className={className}
      role={isTabList ? 'tablist' : 'radiogroup'}
      aria-label={label}
      onKeyDown={radioGroupArrowKeys}
      {...dataAttributes}
    >
      {/* biome-ignore-end lint/a11y: end of the exception */}
      {items.map((item) => {
        const isChosen = item === chosen;
        return (
          <button
            key={item}
            type="button"
            role={isTabList ? 'tab' : 'radio'}
            // Some stylesheets and tests use `is-active`, others use `is-selected`.
            className={isChosen ? `${itemClass} is-active is-selected` : itemClass}
            style={itemStyle?.(item)}
            tabIndex={item === focusableItem ? 0 : -1}
            aria-label={name?.(item)}
            title={name?.(item)}
            {...(isTabList ? { 'aria-selected': isChosen } : { 'aria-checked': isChosen })}
            {...{ [itemAttribute]: item }}
            onClick={() => onChoose(item)}
          >
            {children(item)}
          </button>
        );
      })}
    </div>
  );
}
