/*
 * Lays out the top bar of a sheet, with a title between two sides. The left side shows one thing:
 * content from `left` comes first, then a back button, then a close button. If both `onBack` and
 * `onClose` are set, only the back button appears.
 */
import { ArrowLeft, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { ToolButton } from './ToolButton';
import './roundButtons.css';
import './SheetTopBar.css';

interface SheetTopBarProps {
  title?: ReactNode;
  onClose?: () => void;
  onBack?: () => void;
  left?: ReactNode;
  right?: ReactNode;
  /**
   * The value `x` gives a cross and any other text an arrow. The label of the button stays the
   * same.
   */
  closeIcon?: string;
}

export function SheetTopBar({
  title,
  onClose,
  onBack,
  left,
  right,
  closeIcon = 'x',
}: SheetTopBarProps) {
  const { t } = useI18n();
  const back = onBack && (
    <ToolButton
      className="r18-round"
      data-r18-back=""
      icon={ArrowLeft}
      label={t('Назад')}
      onClick={onBack}
    />
  );
  const close = onClose && (
    <ToolButton
      className="r18-round"
      data-r18-close=""
      icon={closeIcon === 'x' ? X : ArrowLeft}
      label={t('Закрыть')}
      onClick={onClose}
    />
  );
  return (
    <header className="r18-topbar">
      <div className="r18-topbar__side">{left ?? back ?? close}</div>
      {title ? <strong className="r18-topbar__title">{title}</strong> : <span />}
      <div className="r18-topbar__side r18-topbar__side--end">{right}</div>
    </header>
  );
}
