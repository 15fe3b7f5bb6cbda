/*
 * Provides two static help texts about pairing codes: a long one with commands to copy, and a
 * short note for someone about to type a code. Neither talks to the engine. The long one uses a
 * small copy control that falls back to manual selection, and the short one adds a way to sign in
 * by e-mail, chosen from what the caller and the cloud settings provide.
 */
import { useState } from 'react';
import { useCopy } from '../../content/useCopy';
import { cloudOrigins } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

/**
 * Kept out of t(), because a command must stay the same in every language.
 */
const START_COMMAND = 'npm start';

/**
 * The text stays visible in a code element next to the button, so it can still be selected by hand
 * when the clipboard refuses.
 */
function CopyText({ text, label }: { text: string; label: string }) {
  const { t } = useI18n();
  const { isCopied, copy } = useCopy();
  // Set from the outcome of each press, so a later successful copy removes the alert again.
  const [hasFailed, setHasFailed] = useState(false);
  return (
    <>
      <code>{text}</code>
      <Button size="sm" onClick={async () => setHasFailed(!(await copy(text)))}>
        {isCopied ? t('Скопировано ✓') : label}
      </Button>
      {hasFailed && (
        <p role="alert">
          {t('Не удалось скопировать автоматически. Текст можно выделить и скопировать вручную.')}
        </p>
      )}
    </>
  );
}

/** Explains where to get a pairing code. */
export function PairingHelp() {
  const { t } = useI18n();
  return (
    <footer>
      <strong>{t('Где взять код подключения?')}</strong>
      <p>{t('Выберите удобный способ — код нужен только один раз.')}</p>
      <ul>
        <li>{t('На компьютере: Tolva → Настройки → Устройства → «Создать код подключения».')}</li>
        <li>{t('Отсканируйте QR камерой телефона — или введите код выше.')}</li>
      </ul>
      <details>
        <summary>{t('Для разработчиков')}</summary>
        <h2>{t('1 · Спросить своего AI-агента')}</h2>
        <CopyText
          text={t(
            'Выполни «npm start» в папке Tolva на компьютере, где он работает, и пришли мне адрес, который появится.',
          )}
          label={t('Скопировать для агента')}
        />
        <h2>{t('2 · Tolva уже открыт на другом устройстве')}</h2>
        <p>
          {t(
            'Откройте Tolva на подключённом устройстве → Настройки → Устройства → Создать код или QR-код.',
          )}
        </p>
        <details>
          <summary>{t('3 · Через Terminal на компьютере, где работает Tolva')}</summary>
          <CopyText text={START_COMMAND} label={t('Скопировать команду')} />
          <p>
            {t(
              'Выполните в папке Tolva. Откройте адрес, который появится; на другом устройстве введите код из него.',
            )}
          </p>
        </details>
      </details>
      <p>
        {t(
          'Подключение использует только этот сайт и защищённую cookie-сессию. Пароль движка и токены в интерфейсе не нужны.',
        )}
      </p>
      <p>{t('Спокойный интеллект. Ясные решения. Управляете вы.')}</p>
    </footer>
  );
}

/** Explains where to get a code, for users who came here to enter one. */
export function ManualCodeNote({ onUseEmail }: { onUseEmail: (() => void) | undefined }) {
  // The e-mail entry has three cases: a button when onUseEmail is given, otherwise a link to the
  // first cloud address, and nothing when there is no cloud either.
  const { t } = useI18n();
  const [cloud] = cloudOrigins();
  // Shared by the button and the link, so both read the same.
  const email = t('Войти по почте');
  return (
    <section className="pairing-screen__note" data-pair-manual-r12="">
      <strong>{t('Введите код подключения')}</strong>
      <p>{t('На компьютере: Tolva → Настройки → Устройства → «Создать код подключения».')}</p>
      {onUseEmail ? (
        <Button size="sm" onClick={onUseEmail}>
          {email}
        </Button>
      ) : (
        cloud && <a href={cloud}>{email}</a>
      )}
    </section>
  );
}
