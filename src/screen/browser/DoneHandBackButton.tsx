/*
 * Renders the primary button that hands the browser back to the bot, with a spinner while
 * `pending`; `variant` and `onPointerDown` follow the spread props, so a caller's values for them
 * have no effect.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button, type ButtonProps } from '../../shell/kit/Button';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { Spinner } from '../../shell/kit/Spinner';

interface DoneHandBackButtonProps extends ButtonProps {
  pending: boolean;
}

export function DoneHandBackButton({ pending, ...rest }: DoneHandBackButtonProps) {
  const { t } = useI18n();
  return (
    <Button {...rest} variant="primary" onPointerDown={preventFocusLoss}>
      {pending && <Spinner />}
      {t('✅ Готово — вернуть боту')}
    </Button>
  );
}
