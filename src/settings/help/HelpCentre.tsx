/*
 * Renders a fixed, numbered list of introductory topics in a modal.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import './help.css';

/**
 * Titles and texts are passed to `t` when rendered, and the title is also the React key, so titles
 * must differ. The visible number is a literal zero plus the position: index 0 gives 01 and index
 * 3 gives 04. A tenth topic would read 010. Screen readers skip that number because the ordered
 * list already conveys the position.
 */
const topics = [
  {
    title: 'Начните с сообщения',
    text: 'Выберите ассистента, напишите задачу или добавьте файлы кнопкой «плюс». Файлы можно и перетащить в чат.',
  },
  {
    title: 'Настройте модели',
    text: 'Нажмите на карточку бота в шапке, чтобы выбрать основную модель и резервные.',
  },
  {
    title: 'Подключите голос',
    text: 'Кнопка со звуковой волной открывает настройки, если сервис не подключён. Когда ключ сохранён, можно начать живой звонок.',
  },
  {
    title: 'Решайте сами',
    text: 'Проверяйте важные ответы. Новый чат сохраняет прежнюю историю, а смена модели не меняет навыки.',
  },
];

/** Explains the first steps with Tolva. */
export function HelpCentre({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  return (
    <AppModal
      title={t('Центр помощи')}
      className="decision460-modal help-center-modal"
      onClose={onClose}
    >
      <ol className="help-topics">
        {topics.map(({ title, text }, index) => (
          <li key={title}>
            <span aria-hidden="true">{`0${index + 1}`}</span>
            <div>
              <h3>{t(title)}</h3>
              <p>{t(text)}</p>
            </div>
          </li>
        ))}
      </ol>
    </AppModal>
  );
}
