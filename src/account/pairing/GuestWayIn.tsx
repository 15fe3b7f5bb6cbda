import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useQuery } from '../../shell/kit/useQuery';
import { askEmailSignIn } from '../cloud/cloudAuth';

interface GuestWayInProps {
  /** Somebody has come in by it on this device. */
  isKnown: boolean;
  onUseEmail: () => void;
}

/** For people who have an account at somebody else's Tolva. */
export function GuestWayIn({ isKnown, onUseEmail }: GuestWayInProps) {
  const { t } = useI18n();
  const { answer } = useQuery('', askEmailSignIn);
  return (
    (isKnown || answer?.isOffered) && (
      <Button variant={isKnown ? 'primary' : 'secondary'} onClick={onUseEmail}>
        {t('Войти по почте')}
      </Button>
    )
  );
}
