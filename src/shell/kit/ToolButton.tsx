import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface ToolButtonProps {
  className: string;
  icon: LucideIcon;
  /** What the button does. It is the accessible name, and the tooltip unless there is a `title`. */
  label: string;
  title?: string;
  onClick: () => void;
  disabled?: boolean;
  /** Content after the icon. */
  children?: ReactNode;
  'aria-current'?: 'page';
}

/** An icon button without a style of its own. The bar that contains it sets the style. */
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
