/*
 * Welcomes the user in an empty chat and offers a button that moves the focus to the composer. It
 * reads the read-only flag from the chat's view store, so the button comes and goes with that flag
 * while the greeting text stays in either case.
 */
import { focusComposer } from '../../composer';
import { useI18n } from '../../i18n/I18nProvider';
import { BrandMark } from '../../shell/kit/BrandMark';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

export function Greeting() {
  const { t } = useI18n();
  // The chat is read-only if another user has lent the bot and the loan has ended.
  const isReadOnly = useStore(useChat().view, (state) => state.isReadOnly);
  return (
    <div className="chat-empty">
      <BrandMark />
      <span className="eyebrow">{t('Ваш личный консьерж')}</span>
      <h1>{t('Здравствуйте. Я Tolva.')}</h1>
      <p>
        {t(
          'Помогу разобраться в задачах, отвечу на вопросы и спокойно проведу к следующему шагу. Расскажите, что нужно сделать.',
        )}
      </p>
      {!isReadOnly && <Button onClick={focusComposer}>{t('Начать сообщение')}</Button>}
    </div>
  );
}
