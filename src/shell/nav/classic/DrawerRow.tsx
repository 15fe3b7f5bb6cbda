/*
 * Draws one drawer row as a plain button with a mark, a title, an optional preview and a short
 * date.
 */
import type { ReactNode } from 'react';
import { shortDateLabel } from '../../../i18n/formatTime';

interface DrawerRowProps {
  mark: ReactNode;
  title: string;
  preview?: string;
  /**
   * Milliseconds since the epoch. Zero means that there is no time to show. The test time > 0 also
   * rejects NaN, on which toISOString would throw.
   */
  time: number;
  isCurrent: boolean;
  botId?: string;
  threadId?: string;
  onClick: () => void;
}

export function DrawerRow({
  mark,
  title,
  preview,
  time,
  isCurrent,
  botId,
  threadId,
  onClick,
}: DrawerRowProps) {
  return (
    <button
      type="button"
      className={isCurrent ? 'drawer-row-r12 is-active' : 'drawer-row-r12'}
      data-drawer-bot566={botId}
      data-drawer-thread566={threadId}
      aria-current={isCurrent ? 'true' : undefined}
      onClick={onClick}
    >
      {mark}
      <span className="drawer-row-r12__words">
        <span>{title}</span>
        {preview && <small>{preview}</small>}
      </span>
      {time > 0 && <time dateTime={new Date(time).toISOString()}>{shortDateLabel(time)}</time>}
    </button>
  );
}
