import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { Row } from './Row';
import './SettingsRow.css';

interface SettingsRowProps {
  icon?: ReactNode;
  label: ReactNode;
  value?: ReactNode;
  sub?: ReactNode;
  onClick?: () => void;
  testId?: string;
  tone?: string;
  trailing?: ReactNode;
  chevron?: boolean;
  /** Whether the content below the row is open. Set it only if the row can open something. */
  isExpanded?: boolean;
  /** Whether the row opens a dialog. */
  opensDialog?: boolean;
  className?: string;
  dataAttributes?: Record<`data-${string}`, string>;
}

/** A row of settings. It is a button if it has an `onClick`. Put rows into a `SettingsGroup`. */
export function SettingsRow({
  icon,
  label,
  value,
  sub,
  onClick,
  testId,
  tone,
  trailing,
  chevron = true,
  isExpanded,
  opensDialog,
  className,
  dataAttributes,
}: SettingsRowProps) {
  const hasValue = value !== undefined && value !== null && value !== '';
  return (
    <Row
      className={['r18-row', tone && `r18-row--${tone}`, className].filter(Boolean).join(' ')}
      data-r18-row={testId}
      {...dataAttributes}
      press={
        onClick && {
          onClick: () => onClick(),
          'aria-expanded': isExpanded,
          'aria-haspopup': opensDialog ? 'dialog' : undefined,
        }
      }
      mark={
        icon && (
          <span className="r18-row__icon" aria-hidden="true">
            {icon}
          </span>
        )
      }
      title={
        <span className="r18-row__label">
          {label}
          {sub && <span className="r18-row__sub">{sub}</span>}
        </span>
      }
      end={
        <>
          {hasValue && <span className="r18-row__value">{value}</span>}
          {trailing}
          {onClick && chevron && <ChevronRight className="r18-row__chevron" aria-hidden="true" />}
        </>
      }
    />
  );
}
