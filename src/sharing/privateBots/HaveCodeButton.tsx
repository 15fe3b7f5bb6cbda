import { KeyRound } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { enterCode } from './enterCode';

interface HaveCodeButtonProps {
  onBeforeOpen?: () => void;
  className?: string;
}

/** The way in for whoever was given a code or a link. */
export function HaveCodeButton({ onBeforeOpen, className = '' }: HaveCodeButtonProps) {
  const { t } = useI18n();
  const open = () => {
    onBeforeOpen?.();
    enterCode();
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
