import { translate } from '../../i18n/translate';
import { mediaMatches } from '../../shell/device/probe';

/** Describes where a chat's model is selected. On phones the header has no space for it. */
export const getModelPickerLocation = (): string =>
  translate(mediaMatches('(max-width: 620px)') ? 'в поле сообщения' : 'в заголовке чата');
