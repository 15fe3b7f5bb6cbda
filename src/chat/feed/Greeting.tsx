import { BotFace } from '../../bots/avatar/BotFace';
import { type ComposerState, focusComposer } from '../../composer';
import { useI18n } from '../../i18n/I18nProvider';
import { BrandMark } from '../../shell/kit/BrandMark';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

/** The field may have the focus already: its words and its light show what the press meant. */
function startWriting(composer: ComposerState): void {
  composer.set({ isAwaited: true });
  focusComposer();
  const light = ['0 0 0 6px var(--chat-accent-line)', '0 0 0 3px var(--chat-accent-soft)'];
  document.querySelector('.composer')?.animate?.({ boxShadow: light }, 900);
}

function StartWriting() {
  const { t } = useI18n();
  // Nobody writes any more to a bot that was lent for a time.
  const { view, composer } = useChat();
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  if (isReadOnly) return null;
  return <Button onClick={() => startWriting(composer)}>{t('Начать сообщение')}</Button>;
}

/** Who will answer here. */
export function Greeting() {
  const { t } = useI18n();
  const bot = useStore(useChat().engine, (state) => state.selectedBot);
  if (bot && !bot.isDefault) {
    return (
      <div className="chat-empty">
        <BotFace bot={bot} size={64} />
        <h1>{t('Здравствуйте. Я {value0}.', { value0: bot.name })}</h1>
        {bot.description && <p>{bot.description}</p>}
        <StartWriting />
      </div>
    );
  }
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
      <StartWriting />
    </div>
  );
}
