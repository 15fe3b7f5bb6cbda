import { translate } from '../../i18n/translate';

/** Explains where to get the sign-in code if the engine has no mail server. */
export const codeInLogText = (email: string): string =>
  translate(
    'Этот Tolva пока не отправляет писем. Код для {value0} сейчас на экране у владельца этого Tolva: спросите код у него.',
    { value0: email },
  );
