/*
 * Tells the user that this browser cannot use their passkey and offers two ways on. It keeps no
 * state: the close button calls `onClose`, and the first option only emits a page event for a
 * listener elsewhere. That option does not call `onClose`, so the note stays until its owner
 * removes it.
 */
import { X } from 'lucide-react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';

export function PasskeyUnavailableNote({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  return (
    <section className="comp589-passkey">
      <header>
        <strong>{t('Этот браузер не может использовать ваш Passkey')}</strong>
        <IconButton label={t('Закрыть')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <ol>
        <li>
          <button type="button" onClick={() => emitPageEvent('tolva:open-apps-589')}>
            {t('Подключите сервис в «Приложения и коннекторы»')}
          </button>
          {' — '}
          {t('бот получит доступ без входа в браузере.')}
        </li>
        <li>{t('Или выберите на сайте «Другой способ входа»: пароль и код.')}</li>
      </ol>
    </section>
  );
}
