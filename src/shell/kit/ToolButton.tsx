import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface ToolButtonProps {
  className: string;
  icon: LucideIcon;
  /** What the button does: its name for screen readers, and its tooltip unless `title` says more. */
  label: string;
  title?: string;
  onClick: () => void;
  disabled?: boolean;
  /** Stands after the icon. */
  children?: ReactNode;
  'aria-current'?: 'page';
}

/** A button that shows an icon. Its looks come from the bar that it stands in. */
export function ToolButton({
  icon: Icon,
  label,
  title = label,
  onClick,
  children,
  ...rest
}: ToolButtonProps) {
  return (
    <button type="button" aria-label={label} title={title} onClick={() => onClick()} {...rest}>
      <Icon aria-hidden="true" />
      {children}
    </button>
  );
}
