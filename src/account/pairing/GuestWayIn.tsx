import { askEngine } from '../../engine/client/engineFetch';
import { asRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useAnswer } from '../../shell/kit/useAnswer';

async function isEmailOffered(): Promise<boolean> {
  const { body } = await askEngine('/api/cloud-auth/email');
  return asRecord(body).isOffered === true;
}

/** For people who have an account at somebody else's Tolva. */
export function GuestWayIn({ onUseEmail }: { onUseEmail: () => void }) {
  const { t } = useI18n();
  const { answer: isOffered } = useAnswer('', isEmailOffered);
  return isOffered && <Button onClick={onUseEmail}>{t('Войти по почте')}</Button>;
}
