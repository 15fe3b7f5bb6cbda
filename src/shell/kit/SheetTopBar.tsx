import { ArrowLeft, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import './SheetTopBar.css';

interface SheetTopBarProps {
  title?: ReactNode;
  onClose?: () => void;
  onBack?: () => void;
  left?: ReactNode;
  right?: ReactNode;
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
    <button
      type="button"
      className="r18-round"
      aria-label={t('Назад')}
      title={t('Назад')}
      data-r18-back=""
      onClick={() => onBack()}
    >
      <ArrowLeft />
    </button>
  );
  const close = onClose && (
    <button
      type="button"
      className="r18-round"
      aria-label={t('Закрыть')}
      title={t('Закрыть')}
      data-r18-close=""
      onClick={() => onClose()}
    >
      {closeIcon === 'x' ? <X /> : <ArrowLeft />}
    </button>
  );
  return (
    <header className="r18-topbar">
      <div className="r18-topbar__side">{left ?? back ?? close}</div>
      {title ? <strong className="r18-topbar__title">{title}</strong> : <span />}
      <div className="r18-topbar__side r18-topbar__side--end">{right}</div>
    </header>
  );
}
