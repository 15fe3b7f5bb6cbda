/*
 * Gives the sheets about a bot a common frame. BottomSheet puts its children into a Layer with
 * fixed classes and passes onClose to it, and BotHeader is meant to stand among those children.
 */
import type { ReactNode } from 'react';
import { ChatMascot } from '../../../bots';
import type { Bot } from '../../../engine/records/types';
import { Layer } from '../../kit/Layer';
import './BottomSheet.css';

interface BottomSheetProps {
  className: string;
  /**
   * The type admits only names that begin with "data-".
   */
  dataAttributes: Record<`data-${string}`, string>;
  label: string;
  onClose: () => void;
  children: ReactNode;
}

/** A sheet at the lower edge of the screen, in front of the bot list. */
export function BottomSheet({
  className,
  dataAttributes,
  label,
  onClose,
  children,
}: BottomSheetProps) {
  // The bar at the top is decoration without a handler, hidden from screen readers.
  return (
    <Layer
      label={label}
      onClose={onClose}
      className={`mv4-sheet ${className}`}
      dataAttributes={dataAttributes}
      scrimClass="mv4-sheet__scrim"
      windowClass="mv4-sheet__card"
    >
      <span className="mv4-sheet__grab" aria-hidden="true" />
      {children}
    </Layer>
  );
}

/** The header of a sheet about a bot. */
export function BotHeader({ bot, children }: { bot: Bot; children?: ReactNode }) {
  // Children come after the name, for example a close button.
  return (
    <div className="mv4-botsheet__head">
      <ChatMascot bot={bot} size={52} />
      <span className="mv4-botsheet__words">
        <h2>{bot.name}</h2>
        {bot.description && <small>{bot.description}</small>}
      </span>
      {children}
    </div>
  );
}
