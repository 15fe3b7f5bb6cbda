import { RefreshCw } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button, type ButtonProps } from './Button';
import { IconButton } from './IconButton';
import { Spinner } from './Spinner';

interface RefreshButtonProps extends Omit<ButtonProps, 'variant' | 'size' | 'onClick'> {
  /** The text beside the icon, "Update" by default. */
  label?: string;
  /** Shows the icon alone. The label is then its name and tooltip. */
  isIconOnly?: boolean;
  /** Whether data is loading, also if this button did not start it. */
  isLoading?: boolean;
  /** If this returns a promise, the button shows a spinner until it settles. */
  onRefresh: () => unknown;
  /** Replaces the visible text. */
  children?: ReactNode;
}

/** Loads the data of a page or a section again. */
export function RefreshButton({
  label,
  isIconOnly,
  isLoading,
  onRefresh,
  className = '',
  children,
  ...rest
}: RefreshButtonProps) {
  const { t } = useI18n();
  const [runCount, setRunCount] = useState(0);
  const refresh = async () => {
    setRunCount((count) => count + 1);
    try {
      await onRefresh();
    } finally {
      setRunCount((count) => count - 1);
    }
  };
  const text = label ?? t('Обновить');
  const isBusy = isLoading || runCount > 0;
  const icon = isBusy ? <Spinner /> : <RefreshCw size={isIconOnly ? 18 : 16} aria-hidden="true" />;
  const button = { ...rest, 'aria-busy': isBusy, onClick: refresh };
  return isIconOnly ? (
    <IconButton {...button} className={className} label={text}>
      {icon}
    </IconButton>
  ) : (
    <Button {...button} className={`refresh-button ${className}`.trim()} variant="ghost" size="sm">
      {icon}
      {children ?? text}
    </Button>
  );
}
