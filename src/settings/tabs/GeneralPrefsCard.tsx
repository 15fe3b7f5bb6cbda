/*
 * Shows the accent and send key preferences of the chat and adds the microphone row. Values are
 * read with `useGeneralPref` and written through `choose`, which also records whether the write
 * worked. The controls hold no value of their own: they follow the preference store, so after a
 * failed write they keep showing the stored choice.
 */
import { CornerDownLeft, Palette } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { formatShortcut } from '../../shell/device/formatShortcut';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Switch } from '../../shell/kit/Switch';
import { setGeneralPref, useGeneralPref } from '../../shell/stores/generalPrefs';
import { Choices } from './Choices';
import { MicrophonePicker } from './MicrophonePicker';

/** Chat preferences of this device. */
export function GeneralPrefsCard() {
  const { t } = useI18n();
  const accent = useGeneralPref('accent');
  const sendsWithModifier = useGeneralPref('sendWithModEnter');
  // Shared by the accent and the send key, and describes only the latest write: if saving the
  // accent fails and the switch is then saved, the alert goes away. `MicrophonePicker` tracks its
  // own errors.
  const [hasSaveError, setSaveError] = useState(false);
  // Borrowing the type of `setGeneralPref` keeps names and values checked in the same way, and is
  // why the result is passed on although the controls here ignore it.
  const choose: typeof setGeneralPref = (name, value) => {
    // A failed write is reported as `false`, not thrown, so no `try` is needed.
    const isSaved = setGeneralPref(name, value);
    setSaveError(!isSaved);
    return isSaved;
  };
  return (
    <div data-general-prefs="">
      <SettingsGroup title={t('Чат и ввод')}>
        <SettingsRow
          icon={<Palette />}
          label={t('Акцент чата')}
          sub={t(
            '«Цвет самого бота» мягко окрашивает только акцент активного чата и кнопку отправки. Тема и фирменный цвет Tolva не меняются.',
          )}
          trailing={
            <Choices
              label={t('Акцент чата')}
              className="settings-choices"
              dataAttribute="data-accent-option"
              options={[
                { id: 'gold', content: t('Золото Tolva') },
                { id: 'bot', content: t('Цвет самого бота') },
              ]}
              value={accent}
              onChoose={(value) => choose('accent', value)}
            />
          }
        />
        <SettingsRow
          icon={<CornerDownLeft />}
          label={formatShortcut(t('Отправлять по ⌘↵'))}
          sub={
            sendsWithModifier
              ? t('Enter добавляет строку, ⌘/Ctrl+Enter отправляет сообщение.')
              : t('Enter отправляет сообщение, Shift+Enter добавляет строку.')
          }
          trailing={
            <Switch
              label={formatShortcut(t('Отправлять по ⌘↵'))}
              data-send-mod-enter=""
              checked={sendsWithModifier}
              onChange={(value) => choose('sendWithModEnter', value)}
            />
          }
        />
        <MicrophonePicker />
        {hasSaveError && (
          <p className="settings-tab__problem" role="alert">
            {t('Не удалось сохранить настройку на этом устройстве.')}
          </p>
        )}
      </SettingsGroup>
    </div>
  );
}
