/*
 * Wraps an optional icon, a text and optional actions in an element with the role 'status' or
 * 'alert'.
 */
import type { ReactNode, Ref } from 'react';

interface BannerProps {
  className: string;
  icon?: ReactNode;
  children: ReactNode;
  actions?: ReactNode;
  role?: 'status' | 'alert';
  ref?: Ref<HTMLDivElement>;
}

/** A message between the header and the conversation. */
export function Banner({
  className,
  icon,
  children,
  actions,
  role = 'status',
  ...rest
}: BannerProps) {
  // `rest` carries `ref`, which callers can use to reach the outer element.
  return (
    <div className={`chat-banner ${className}`} role={role} {...rest}>
      {icon}
      <div className="chat-banner__text">{children}</div>
      {actions}
    </div>
  );
}
