import { ChevronRight, type LucideIcon, RotateCw } from 'lucide-react';
import type { ButtonHTMLAttributes, ReactNode } from 'react';
import { useTmaText } from '../useTmaText';

interface RowProps extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'title'> {
  /** Without an icon the row displays a pulsing dot, which means that something is running. */
  icon?: LucideIcon | undefined;
  title: ReactNode;
  small?: ReactNode;
  end?: ReactNode;
  /** Shows an arrow, because the row opens something. */
  hasChevron?: boolean;
  isSelected?: boolean;
  [mark: `data-${string}`]: string;
}

export function Row({
  icon: Icon,
  title,
  small,
  end,
  hasChevron,
  isSelected,
  ...button
}: RowProps) {
  const className = ['tma73-row', isSelected && 'is-selected', button.className];
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      {...button}
      className={className.filter(Boolean).join(' ')}
    >
      {Icon ? <Icon aria-hidden /> : <i className="tma73-dot is-pulsing" />}
      <span className="tma73-row__main">
        <strong>{title}</strong>
        {small && <small>{small}</small>}
      </span>
      {end}
      {hasChevron && <ChevronRight className="tma73-row__way" aria-hidden />}
    </button>
  );
}

interface SectionProps {
  title?: string;
  onRefresh?: () => void;
  children: ReactNode;
  [mark: `data-${string}`]: string;
}

export function Section({ title, onRefresh, children, ...marks }: SectionProps) {
  const getText = useTmaText();
  return (
    <section {...marks}>
      {title && (
        <header className="tma73-section">
          <h2>{title}</h2>
          {onRefresh && (
            <button type="button" aria-label={getText('Обновить')} onClick={onRefresh}>
              <RotateCw aria-hidden />
            </button>
          )}
        </header>
      )}
      {children}
    </section>
  );
}
