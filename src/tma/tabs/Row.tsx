import { ChevronRight, type LucideIcon, RotateCw } from 'lucide-react';
import type { ButtonHTMLAttributes, ReactNode } from 'react';
import { useTmaText } from '../phrases';

interface RowProps extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'title'> {
  /** A dot that beats stands for what runs. */
  icon?: LucideIcon | undefined;
  title: ReactNode;
  small?: ReactNode;
  end?: ReactNode;
  /** Leads somewhere. */
  isWay?: boolean;
  isPicked?: boolean;
  [mark: `data-${string}`]: string;
}

export function Row({ icon: Icon, title, small, end, isWay, isPicked, ...button }: RowProps) {
  const className = ['tma73-row', isPicked && 'is-selected', button.className];
  return (
    <button
      type="button"
      aria-pressed={isPicked}
      {...button}
      className={className.filter(Boolean).join(' ')}
    >
      {Icon ? <Icon aria-hidden /> : <i className="tma73-dot is-pulsing" />}
      <span className="tma73-row__main">
        <strong>{title}</strong>
        {small && <small>{small}</small>}
      </span>
      {end}
      {isWay && <ChevronRight className="tma73-row__way" aria-hidden />}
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
  const say = useTmaText();
  return (
    <section {...marks}>
      {title && (
        <header className="tma73-section">
          <h2>{title}</h2>
          {onRefresh && (
            <button type="button" aria-label={say('Обновить')} onClick={onRefresh}>
              <RotateCw aria-hidden />
            </button>
          )}
        </header>
      )}
      {children}
    </section>
  );
}
