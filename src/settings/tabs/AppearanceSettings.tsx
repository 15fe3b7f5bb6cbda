/*
 * Composes the page for looks and privacy out of separate cards. Little is decided here: the state
 * of the classic switch, the sentence about the current session, and whether the privacy card
 * appears, which depends on the advanced flag. The session kind comes from the engine store, so
 * the sentence changes with the connection. The configuration is reloaded through a function of
 * the settings store.
 */
import { ToolActivityModeSetting } from '../../chat/activity/ToolActivityModeSetting';
import { useI18n } from '../../i18n/I18nProvider';
import { setR18Ui, useR18Ui } from '../../shell/device/useR18Ui';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { SettingsSwitch } from '../../shell/kit/Switch';
import { useRefreshOnFocus } from '../../shell/kit/useRefreshOnFocus';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import type { SettingsPageProps } from '../../shell/screens/settingsPageProps';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ConnectionPill } from './ConnectionPill';
import { PrivacyCard } from './PrivacyCard';
import { SettingsTab } from './SettingsTab';
import { TelegramSettingsCard } from './TelegramSettingsCard';
import { ThemeChoice } from './ThemeChoice';
import '../layout/settings.css';

/**
 * Switches between the current and the classic interface. Then opens the settings page with this
 * switch, so that the user can switch back.
 */
function ClassicInterfaceSwitch() {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  // The flag stands for the modern interface but the switch shows the classic one, so the value is
  // inverted both for reading and for writing.
  const isModernUi = useR18Ui();
  const change = (isClassic: boolean) => {
    // Set before the interface changes, so that the settings are already on this page when the
    // other interface draws them.
    navigation.setSettingsTab('appearance');
    // Turning the switch on passes true and stores false. The switch keeps no position of its own
    // here; it follows the flag that is read above.
    setR18Ui(!isClassic);
  };
  return (
    <SettingsGroup testId="classic-ui">
      <SettingsRow
        label={t('Классический вид')}
        sub={t('Прежние экраны ботов, настроек и приложений')}
        trailing={
          <SettingsSwitch label={t('Классический вид')} checked={!isModernUi} onChange={change} />
        }
      />
    </SettingsGroup>
  );
}

/** Settings for the theme and for privacy. */
export function AppearanceSettings({ advanced }: SettingsPageProps) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  // Undefined when there is no session, which selects the offline sentence below. The kinds
  // loopback and session have a sentence each; another kind would leave the paragraph empty.
  const kind = useStore(engine, (state) => state.session?.kind);
  // Handed over as a function to be called later, without its store in front, so loadConfig has to
  // work detached.
  useRefreshOnFocus(settingsStore.loadConfig);
  return (
    <SettingsTab label={t('Оформление и приватность')}>
      <ClassicInterfaceSwitch />
      <ThemeChoice />
      <ToolActivityModeSetting />
      <TelegramSettingsCard />
      <Screen name="TelegramBridgePanel" />
      <section className="settings-card">
        <header className="settings-card__head">
          <h3>{t('Текущая сессия')}</h3>
          <ConnectionPill />
        </header>
        <p>
          {kind === undefined && t('Нет связи · последний сохранённый контекст')}
          {kind === 'loopback' &&
            t('Вы владелец Tolva на этом компьютере. Отдельный код не нужен.')}
          {kind === 'session' && t('Браузер подключён через собственную cookie-сессию Tolva.')}
        </p>
      </section>
      {advanced && <PrivacyCard />}
      <section className="settings-card">
        <header className="settings-card__head">
          <span className="eyebrow">{t('Данные')}</span>
          <h3>{t('Только ваш движок')}</h3>
        </header>
        <p>
          {t(
            'Интерфейс обращается только к API своего же адреса. Этот браузер хранит ваши черновики, полку находок, сохранённые инструменты и данные живых приложений, а также настройки интерфейса: тему, язык, режим навигации и вид боковой панели, закреплённых ботов и их внешность, общие настройки (акцент, способ отправки, микрофон). Чтобы Tolva открывался без сети, он хранит и основное о последнем выбранном боте и чате (без токенов и секретов) и очередь неотправленных сообщений с вложениями (Outbox в IndexedDB). Сообщение и его файлы остаются в этой очереди, только пока не доставлены или пока вы не нажмёте «Отменить»; затем запись удаляется.',
          )}
        </p>
      </section>
    </SettingsTab>
  );
}
