import { translate } from '../../i18n/translate';
import { mediaMatches } from '../../shell/device/probe';

/**
 * Returns the words that describe where the user selects a chat's model: in the header, or on
 * phones in the message field.
 */
export const getModelPickerLocation = (): string =>
  translate(mediaMatches('(max-width: 620px)') ? 'в поле сообщения' : 'в заголовке чата');
