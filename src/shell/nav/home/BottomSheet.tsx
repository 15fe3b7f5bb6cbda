import type { ReactNode } from 'react';
import { BotFace } from '../../../bots';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { useLayer } from '../../kit/useLayer';
import './BottomSheet.css';

interface BottomSheetProps {
  className: string;
  /** Attributes by which others find the sheet. */
  marks: Record<`data-${string}`, string>;
  label: string;
  onClose: () => void;
  children: ReactNode;
}

const findFirst = (sheet: HTMLElement) => sheet.querySelector<HTMLElement>('button');

/** Rises from the lower edge over the sheet of bots. */
export function BottomSheet({ className, marks, label, onClose, children }: BottomSheetProps) {
  const { t } = useI18n();
  const card = useLayer(onClose, findFirst);
  return (
    <div className={`mv4-sheet ${className}`} {...marks}>
      <button
        type="button"
        className="mv4-sheet__scrim"
        aria-label={t('Закрыть')}
        tabIndex={-1}
        onClick={() => onClose()}
      />
      <div
        ref={card}
        className="mv4-sheet__card"
        role="dialog"
        aria-modal="true"
        aria-label={label}
      >
        <span className="mv4-sheet__grab" aria-hidden="true" />
        {children}
      </div>
    </div>
  );
}

/** Whom the sheet is about. */
export function BotHead({ bot, children }: { bot: Bot; children?: ReactNode }) {
  return (
    <div className="mv4-botsheet__head">
      <BotFace bot={bot} size={52} />
      <span className="mv4-botsheet__words">
        <h2>{bot.name}</h2>
        {bot.description && <small>{bot.description}</small>}
      </span>
      {children}
    </div>
  );
}
