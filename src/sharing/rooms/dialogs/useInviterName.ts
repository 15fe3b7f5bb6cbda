import { useI18n } from '../../../i18n/I18nProvider';
import { useNameField } from '../../useNameField';

/**
 * Returns a name field for users who invite others and have not set a name yet. Save it before
 * creating the invite, which contains the sender's name.
 */
export function useInviterName() {
  const { t } = useI18n();
  const { savedName, field, save } = useNameField(
    t('Так вас увидят те, кого вы пригласите. Можно не указывать.'),
  );
  return { field: savedName === '' && field, save };
}
