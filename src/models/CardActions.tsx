import type { ReactNode } from 'react';
import { useKeepFocus } from '../shell/kit/useKeepFocus';

interface CardActionsProps {
  isBusy: boolean;
  children: ReactNode;
}

/** The buttons of a card. They rest while one of them works, and the keyboard stays with them. */
export function CardActions({ isBusy, children }: CardActionsProps) {
  const line = useKeepFocus(isBusy);
  return (
    <div ref={line} tabIndex={-1} className="settings-card__actions">
      {children}
    </div>
  );
}
