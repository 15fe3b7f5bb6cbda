/*
 * Draws the button that ends a call. `rest` is spread after the defaults, so a caller's
 * `className` or label replaces the one here.
 */
import { PhoneOff } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

export function HangUpButton({ children, ...rest }: ComponentProps<typeof Button>) {
  const { t } = useI18n();
  return (
    <Button
      size="sm"
      variant="danger"
      className="live-call-bar__hangup"
      aria-label={t('Завершить звонок')}
      {...rest}
    >
      <PhoneOff aria-hidden="true" />
      {children}
    </Button>
  );
}
