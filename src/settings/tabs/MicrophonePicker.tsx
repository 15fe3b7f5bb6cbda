/*
 * Lets the user pick an input device from the list that `useMicrophones` provides and stores its
 * id as a preference. The saved id and the current list are independent: a device can be saved but
 * unplugged. The select therefore shows the saved id only while the list contains it, and the
 * notes below explain the other cases.
 */
import { Mic } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SelectBox } from '../../shell/kit/SelectBox';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { setGeneralPref, useGeneralPref } from '../../shell/stores/generalPrefs';
import { useMicrophones } from './useMicrophones';

/**
 * There is no entry for `ready`, because the text is looked up only while `isReady` is false. A
 * new status of the hook needs a text here.
 */
const statusTexts = {
  loading: 'Читаем список микрофонов…',
  unsupported:
    'Этот браузер не показывает список устройств. Используется системный микрофон по умолчанию.',
  error: 'Не удалось прочитать список микрофонов. Используется системный микрофон по умолчанию.',
};

/**
 * Selects the microphone for voice input. Listing the devices does not ask for permission; the
 * browser asks when a recording starts.
 */
export function MicrophonePicker() {
  const { t } = useI18n();
  const savedId = useGeneralPref('microphoneId');
  const { status, microphones, retry } = useMicrophones();
  // Each choice sets this anew, so a successful save clears an earlier error.
  const [hasSaveError, setSaveError] = useState(false);
  const isReady = status === 'ready';
  // With `desk` saved and only `hidden` connected this is false: the select shows the system
  // default and a note appears. The preference is not overwritten, so `desk` is selected again
  // once it is back in the list.
  const isPresent = microphones.some(({ deviceId }) => deviceId === savedId);
  // Devices without a label are numbered by their position in the list, so the number can change
  // when another device is unplugged. The `status` container is rendered even when it has no
  // notes, so that screen readers announce a note that appears later.
  return (
    <div className="microphone-picker" data-mic-status={status}>
      <SettingsRow
        icon={<Mic />}
        label={t('Микрофон')}
        sub={t(
          'Tolva только читает список устройств и не запрашивает здесь доступ к микрофону. Выбор сохраняется на этом устройстве для голосового ввода.',
        )}
        trailing={
          <SelectBox
            aria-label={t('Микрофон')}
            disabled={!isReady}
            value={isPresent ? savedId : ''}
            onChange={({ target }) => setSaveError(!setGeneralPref('microphoneId', target.value))}
          >
            <option value="">{t('Системный по умолчанию')}</option>
            {microphones.map(({ deviceId, label }, at) => (
              <option key={deviceId} value={deviceId}>
                {label || t('Микрофон {value0}', { value0: at + 1 })}
              </option>
            ))}
          </SelectBox>
        }
      />
      <div className="microphone-picker__notes" role="status">
        {!isReady && <p>{t(statusTexts[status])}</p>}
        {status === 'error' && (
          <Button variant="ghost" size="sm" onClick={retry}>
            {t('Повторить')}
          </Button>
        )}
        {isReady && microphones.length === 0 && (
          <p>
            {t(
              'Микрофоны не найдены. Браузер может скрывать устройства, пока нет разрешения. Используется системный микрофон по умолчанию.',
            )}
          </p>
        )}
        {isReady && savedId && !isPresent && (
          <p>
            {t('Сохранённый микрофон сейчас не подключён. Используется системный по умолчанию.')}
          </p>
        )}
      </div>
      {hasSaveError && (
        <p className="settings-tab__problem" role="alert">
          {t('Не удалось сохранить настройку на этом устройстве.')}
        </p>
      )}
    </div>
  );
}
