import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useQuery } from '../../shell/kit/useQuery';
import { getEmailSignInStatus } from '../cloud/cloudAuth';

interface GuestSignInProps {
  /** E-mail was the last sign-in method on this device. */
  isKnown: boolean;
  onUseEmail: () => void;
}

/** The sign-in for people who have an account on another person's Tolva. */
export function GuestSignIn({ isKnown, onUseEmail }: GuestSignInProps) {
  const { t } = useI18n();
  const { answer } = useQuery('', getEmailSignInStatus);
  return (
    (isKnown || answer?.isOffered) && (
      <Button variant={isKnown ? 'primary' : 'secondary'} onClick={onUseEmail}>
        {t('Войти по почте')}
      </Button>
    )
  );
}
