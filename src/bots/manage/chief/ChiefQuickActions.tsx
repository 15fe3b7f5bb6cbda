/*
 * Offers starter buttons for the main bot, each of which sends its own label as a message, with an
 * optional introduction above them. A label is translated for display and again on the click, so
 * the message has the language that the user sees. The component does not track the sending: it
 * ignores the result of onSend, so the caller has to set disabled while nothing may be sent.
 */
import { Activity, HeartPulse, Plus, Sunrise } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ChatMascot } from '../../avatar/ChatMascot';
import { ChiefOfStaffBadge } from './ChiefOfStaffBadge';
import './ChiefQuickActions.css';

interface ChiefQuickActionsProps {
  botName: string;
  onSend: (text: string) => unknown;
  /**
   * Blocks the buttons only; the introduction stays as it is.
   */
  disabled?: boolean;
  /** Shows the introduction of the main bot. It is not needed below the bot's greeting. */
  intro?: boolean;
}

/**
 * The labels are sent as messages. The engine recognises these four sentences, so change them in
 * both places.
 */
const actions = [
  { id: 'bots', label: 'Чем сейчас заняты мои боты?', icon: Activity },
  { id: 'health', label: 'Проверь ошибки, подписки и лимиты', icon: HeartPulse },
  { id: 'new-bot', label: 'Создай нового бота под мою задачу', icon: Plus },
  { id: 'morning', label: 'Настрой утреннюю рутину', icon: Sunrise },
];

function Intro({ botName }: { botName: string }) {
  const { t } = useI18n();
  // The mascot belongs to the selected bot, but the heading comes from botName, so the two match
  // only while the main bot is selected. With no selected bot the mascot is left out and the rest
  // still appears.
  const bot = useStore(useWorkspace().engine, (state) => state.selectedBot);
  return (
    <header className="chief60-start__intro">
      {bot && <ChatMascot bot={bot} size={72} />}
      <span className="eyebrow">
        {t('Главный бот вашего аккаунта')} · <ChiefOfStaffBadge compact />
      </span>
      <h1>{botName}</h1>
      <p>
        {t(
          'Следит за всеми вашими ботами, ошибками, подписками, лимитами, моделями и настройками. Спросите что угодно — или начните с кнопки ниже.',
        )}
      </p>
    </header>
  );
}

export function ChiefQuickActions({
  botName,
  onSend,
  disabled = false,
  intro = true,
}: ChiefQuickActionsProps) {
  const { t } = useI18n();
  // Names both the section and the fieldset, which has no legend of its own.
  const name = t('Быстрые действия главного бота');
  return (
    <section className="chief60-start" data-chief60-starter="" aria-label={name}>
      {intro && <Intro botName={botName} />}
      <fieldset className="chief60-start__actions" aria-label={name}>
        {actions.map(({ id, label, icon: Icon }) => (
          <button
            key={id}
            type="button"
            data-chief60-action={id}
            disabled={disabled}
            onClick={() => onSend(t(label))}
          >
            <Icon aria-hidden="true" />
            {t(label)}
          </button>
        ))}
      </fieldset>
    </section>
  );
}
