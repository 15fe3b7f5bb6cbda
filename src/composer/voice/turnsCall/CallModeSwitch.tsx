/*
 * Lets the user choose between the two call modes and shows a note on the chosen one. The choice
 * lives in the shared callMode store, which the control writes directly, so a change renders this
 * component again with the other note.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Segmented } from '../../../shell/kit/Segmented';
import { useStore } from '../../../shell/kit/useStore';
import { type CallMode, callMode } from '../callMode';
import './turns.css';

/**
 * Labels and notes are keys for t(). The pause of 1,7 s is plain text, not computed from a
 * setting.
 */
const modes = {
  live: {
    label: 'Живой (Live)',
    note: 'Голосовой сервис отвечает сразу, как в разговоре. Нужен ключ голосового сервиса.',
  },
  turns: {
    label: 'По очереди (бот напрямую)',
    note: 'Вы говорите → пауза 1,7 с → сообщение уходит боту → ответ читается вслух. Без ключа и без оплаты.',
  },
};
const options: CallMode[] = ['live', 'turns'];

export function CallModeSwitch() {
  const { t } = useI18n();
  const chosen = useStore(callMode, (value) => value);
  return (
    <div className="r19k-mode" data-r19k-mode={chosen}>
      <Segmented
        label={t('Режим звонка')}
        options={options.map((mode) => ({
          value: mode,
          label: t(modes[mode].label),
          marks: { [`data-r19k-mode-${mode}`]: '' },
        }))}
        value={chosen}
        onChange={callMode.set}
      />
      <p>{t(modes[chosen].note)}</p>
    </div>
  );
}
