import { useI18n } from '../../../i18n/I18nProvider';
import { useNameField } from '../../useNameField';

/** Asks those who invite others and have no name yet what to call them; they may leave it empty. Saving
 * comes before the invitation, which names its sender. */
export function useOwnName() {
  const { t } = useI18n();
  const { known, field, save } = useNameField(
    t('Так вас увидят те, кого вы пригласите. Можно не указывать.'),
  );
  return { field: known === '' && field, save };
}
