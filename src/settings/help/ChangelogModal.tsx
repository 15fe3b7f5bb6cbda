/*
 * Renders a fixed list of release notes in a modal that also closes on a click outside it.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { formatShortcut } from '../../shell/device/formatShortcut';
import { AppModal } from '../../shell/kit/AppModal';
import './help.css';

/**
 * Each note is both the text handed to `t` and the React key of its row, so two notes must not be
 * identical. Formatting follows translation, because a note such as the one with ⌘↵ carries its
 * shortcut inside the sentence.
 */
const notes = [
  'Интерфейс на русском и английском',
  'Подключение провайдеров и вход в Claude по коду подтверждения',
  'Диалоги, модели, устройства и защищённое хранилище',
  'Журнал расхода, недельные лимиты подписок и контроль трат',
  'Общие настройки: акцент чата цветом бота, отправка по ⌘↵ и выбор микрофона',
];

/** Lists the changes of this release. */
export function ChangelogModal({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  return (
    <AppModal
      eyebrow={t('Что нового')}
      title={t('Что нового в Tolva')}
      className="changelog-modal"
      closesOnOutsideClick
      onClose={onClose}
    >
      <div className="help-page" data-changelog="">
        <p className="changelog-version">Tolva</p>
        <ul className="changelog-notes">
          {notes.map((note) => (
            <li key={note}>{formatShortcut(t(note))}</li>
          ))}
        </ul>
        <p>{t('Всё это уже есть в интерфейсе.')}</p>
      </div>
    </AppModal>
  );
}
