import { KeyRound } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';
import { openCodeDialog } from './openCodeDialog';

interface HaveCodeButtonProps {
  onBeforeOpen?: () => void;
  className?: string;
  /** Makes the button look like the rows of the sidebar. */
  isRow?: boolean;
}

/** Opens the dialog for access codes and invite links. */
export function HaveCodeButton({ onBeforeOpen, className = '', isRow }: HaveCodeButtonProps) {
  const { t } = useI18n();
  const open = () => {
    onBeforeOpen?.();
    openCodeDialog();
  };
  const marks = { className: `r19-have-code ${className}`.trim(), 'data-r19-have-code': '' };
  const label = t('r20c.have_code');
  return isRow ? (
    <Row
      {...marks}
      isCompact
      press={{ onClick: open }}
      mark={<KeyRound size={16} aria-hidden="true" />}
      title={label}
    />
  ) : (
    <Button {...marks} variant="ghost" size="sm" onClick={open}>
      <KeyRound aria-hidden="true" />
      {label}
    </Button>
  );
}
