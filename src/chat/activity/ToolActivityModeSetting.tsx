/*
 * Shows a card with one radio button for each way of presenting tool calls in the chat. The
 * component holds no copy of the chosen mode: a hook supplies it, a click passes the new one to
 * the setter of the same module, and the next render moves the check mark.
 */
import { EyeOff, ListTree, type LucideIcon, SquareTerminal } from 'lucide-react';
import { useId } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { SelectedCheck } from '../../shell/kit/SelectedCheck';
import { setToolActivityMode, type ToolActivityMode, useToolActivityMode } from './toolMode';
import './ToolActivityModeSetting.css';

/**
 * The order here is the order on screen. Label and description are keys for the translation
 * function, so changing a text here also requires a change in the translations.
 */
const TOOL_ACTIVITY_MODES: {
  id: ToolActivityMode;
  label: string;
  description: string;
  /**
   * The capital letter matters: JSX takes a lower-case tag for an HTML element.
   */
  Icon: LucideIcon;
}[] = [
  {
    id: 'compact',
    label: 'Компактно (1 строка)',
    description: 'Под ответом одна строка «>_ N шагов», по нажатию она раскрывается.',
    Icon: SquareTerminal,
  },
  {
    id: 'hidden',
    label: 'Скрыто',
    description: 'Только диалог, без технических шагов.',
    Icon: EyeOff,
  },
  {
    id: 'detailed',
    label: 'Подробно',
    description: 'Карточка на каждый вызов, как раньше (для отладки).',
    Icon: ListTree,
  },
];

export function ToolActivityModeSetting() {
  const { t } = useI18n();
  const current = useToolActivityMode();
  // Serves both as the label of the group and as the name that the radios share. Being unique, it
  // keeps two mounted cards from forming one radio group.
  const headingId = useId();
  return (
    <section className="surface-card tool-activity831-settings" data-tool-activity-settings>
      <span className="eyebrow">{t('r20a.tab_chat')}</span>
      <h3 id={headingId}>{t('Активность инструментов в чате')}</h3>
      <p>
        {t(
          'Как показывать вызовы функций и рабочие шаги Tolva. Настройка хранится только в этом браузере.',
        )}
      </p>
      <div role="radiogroup" aria-labelledby={headingId}>
        {TOOL_ACTIVITY_MODES.map(({ id, label, description, Icon }) => (
          <label key={id} data-tool-activity-mode={id}>
            <input
              type="radio"
              name={headingId}
              checked={id === current}
              onChange={() => setToolActivityMode(id)}
            />
            <Icon aria-hidden="true" />
            <span>
              <strong>
                {t(label)}
                {id === 'compact' && ` · ${t('по умолчанию')}`}
              </strong>
              <small>{t(description)}</small>
            </span>
            <SelectedCheck isOn={id === current} className="tool-activity831-check" />
          </label>
        ))}
      </div>
    </section>
  );
}
