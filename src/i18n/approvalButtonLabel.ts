/*
 * Translates exactly Deny and Allow; any other label, even allow, is only cleaned as a display
 * name.
 */
import { cleanDisplayName } from './botText';
import { translate } from './translate';

export function approvalButtonLabel(label: string): string {
  if (label === 'Deny') return translate('Отклонить');
  if (label === 'Allow') return translate('Разрешить');
  return cleanDisplayName(label, translate('Выбрать'));
}
