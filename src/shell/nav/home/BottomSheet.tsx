import type { ReactNode } from 'react';
import { ChatMascot } from '../../../bots';
import type { Bot } from '../../../engine/records/types';
import { Layer } from '../../kit/Layer';
import './BottomSheet.css';

interface BottomSheetProps {
  className: string;
  /** Attributes by which others find the sheet. */
  marks: Record<`data-${string}`, string>;
  label: string;
  onClose: () => void;
  children: ReactNode;
}

/** Rises from the lower edge over the sheet of bots. */
export function BottomSheet({ className, marks, label, onClose, children }: BottomSheetProps) {
  return (
    <Layer
      label={label}
      onClose={onClose}
      className={`mv4-sheet ${className}`}
      marks={marks}
      scrimClass="mv4-sheet__scrim"
      windowClass="mv4-sheet__card"
    >
      <span className="mv4-sheet__grab" aria-hidden="true" />
      {children}
    </Layer>
  );
}

/** Whom the sheet is about. */
export function BotHead({ bot, children }: { bot: Bot; children?: ReactNode }) {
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
