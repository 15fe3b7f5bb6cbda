/*
 * Builds the general settings page from groups that each use their own source of state. The theme
 * is read from and written to the workspace, while the accent and the send key go through the
 * general preferences. The language switcher and the tool activity setting receive no value from
 * here. The row for sign-in and devices depends on the engine's session and leads to another
 * screen.
 */
import { CornerDownLeft, Languages, MonitorSmartphone, Palette, SunMoon } from 'lucide-react';
import { useState } from 'react';
import { ToolActivityModeSetting } from '../../chat/activity/ToolActivityModeSetting';
import { setGeneralPref, useGeneralPref } from '../../chat/tools/prefs/generalPrefs';
import { useI18n } from '../../i18n/I18nProvider';
import { LanguageSwitcher } from '../../i18n/LanguageSwitcher';
import { Segmented } from '../../shell/kit/Segmented';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Switch } from '../../shell/kit/Switch';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import './GeneralSettings.css';

function ChatPreferences() {
  const { t } = useI18n();
  const accent = useGeneralPref('accent');
  const sendsWithModifier = useGeneralPref('sendWithModEnter');
  // One flag serves both preferences, so the message tells that the latest change was refused, but
  // not which one.
  const [isRefused, setRefused] = useState(false);
  // Both controls must write through this wrapper, or a refused change would go unnoticed. Having
  // the setter's own type, it still checks that each name gets a fitting value. If the accent is
  // refused the alert appears, and it goes away as soon as a later change of either preference is
  // kept.
  const choose: typeof setGeneralPref = (name, value) => {
    const isKept = setGeneralPref(name, value);
    setRefused(!isKept);
    return isKept;
  };
  // `as const` keeps the values as literals, so that the choice passed to `choose` is not just any
  // string.
  const accents = [
    { value: 'gold', label: t('Золото Tolva') },
    { value: 'bot', label: t('Цвет самого бота') },
  ] as const;
  return (
    <SettingsGroup title={t('Чат и ввод')}>
      <div className="general-settings__row">
        <Palette aria-hidden />
        <span>{t('Акцент чата')}</span>
        <Segmented
          label={t('Акцент чата')}
          options={accents}
          value={accent}
          onChange={(value) => choose('accent', value)}
        />
      </div>
      <div className="general-settings__row">
        <CornerDownLeft aria-hidden />
        <span>
          {t('Отправлять по ⌘↵')}
          <small>
            {sendsWithModifier
              ? t('Enter добавляет строку, ⌘/Ctrl+Enter отправляет сообщение.')
              : t('Enter отправляет сообщение, Shift+Enter добавляет строку.')}
          </small>
        </span>
        <Switch
          label={t('Отправлять по ⌘↵')}
          checked={sendsWithModifier}
          onChange={(value) => choose('sendWithModEnter', value)}
        />
      </div>
      {isRefused && (
        <p className="general-settings__row" role="alert">
          {t('Не удалось сохранить настройку на этом устройстве.')}
        </p>
      )}
    </SettingsGroup>
  );
}

/** What everybody may want to have another way: the look, the language and the chat. */
export function GeneralSettings() {
  const { t } = useI18n();
  const { engine, navigation, theme } = useWorkspace();
  const { preference, setPreference } = theme;
  // Without a session the comparison gives false, as it does for a session of another kind, and
  // the row for devices stays hidden.
  const isSignedIn = useStore(engine, (state) => state.session?.kind === 'session');
  // The values are what `setPreference` receives and must stay as they are, whereas the labels
  // follow the language.
  const themes = [
    { value: 'dark', label: t('Тёмная') },
    { value: 'light', label: t('Светлая') },
    { value: 'system', label: t('Как в системе') },
  ] as const;
  return (
    <div className="general-settings">
      <SettingsGroup title={t('Оформление')}>
        <div className="general-settings__row">
          <SunMoon aria-hidden />
          <span>{t('Тема')}</span>
          <Segmented
            label={t('Тема')}
            options={themes}
            value={preference}
            onChange={setPreference}
          />
        </div>
        <div className="general-settings__row">
          <Languages aria-hidden />
          <span>{t('Язык')}</span>
          <LanguageSwitcher compact />
        </div>
      </SettingsGroup>
      <ChatPreferences />
      {isSignedIn && (
        <SettingsGroup>
          <SettingsRow
            icon={<MonitorSmartphone />}
            label={t('Вход и устройства')}
            onClick={() => navigation.open('session')}
          />
        </SettingsGroup>
      )}
      <ToolActivityModeSetting />
    </div>
  );
}
