import { translate } from '../../i18n/translate';
import { mediaMatches } from '../../shell/device/probe';

/** Where the model of a chat is chosen: the header of a phone has no room for it. */
export const placeOfModel = (): string =>
  translate(mediaMatches('(max-width: 620px)') ? 'в поле сообщения' : 'в заголовке чата');
