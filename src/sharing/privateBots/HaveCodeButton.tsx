import { KeyRound } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { openCodeDialog } from './openCodeDialog';

interface HaveCodeButtonProps {
  onBeforeOpen?: () => void;
  className?: string;
}

/** Opens the dialog for access codes and invite links. */
export function HaveCodeButton({ onBeforeOpen, className = '' }: HaveCodeButtonProps) {
  const { t } = useI18n();
  const open = () => {
    onBeforeOpen?.();
    openCodeDialog();
  };
  return (
    <Button
      variant="ghost"
      size="sm"
      className={`r19-have-code ${className}`.trim()}
      data-r19-have-code=""
      onClick={open}
    >
      <KeyRound aria-hidden="true" />
      {t('r20c.have_code')}
    </Button>
  );
}
