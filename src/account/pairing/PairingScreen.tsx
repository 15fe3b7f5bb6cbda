import { ArrowLeft } from 'lucide-react';
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { LanguageSwitcher } from '../../i18n/LanguageSwitcher';
import { BrandMark } from '../../shell/kit/BrandMark';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { usePairing } from './usePairing';
import './PairingScreen.css';

interface PairingScreenProps {
  startWithCodeEntry?: boolean;
  manualCodeR12?: boolean;
  emailSignInR12?: () => void;
  initialCode: string | null;
  /** The engine gave no answer; the form waits until it does. */
  unreachable: boolean;
  onConnected: () => Promise<boolean>;
  onRetry: () => Promise<boolean>;
  onBack?: () => void;
}

export function PairingScreen({
  initialCode,
  unreachable,
  onConnected,
  onRetry,
  onBack,
}: PairingScreenProps) {
  const { t } = useI18n();
  const { code, setCode, isBusy, error, setError, submit } = usePairing(initialCode, onConnected);
  const [isChecking, setIsChecking] = useState(false);
  const wasSubmitted = useRef(false);

  useEffect(() => {
    if (!initialCode || wasSubmitted.current) return;
    wasSubmitted.current = true;
    submit(initialCode);
  }, [initialCode, submit]);

  const send = (event: FormEvent) => {
    event.preventDefault();
    submit(code);
  };
  const retry = async () => {
    setIsChecking(true);
    setError(null);
    const isReached = await onRetry();
    setIsChecking(false);
    if (!isReached) setError(t('Движок всё ещё недоступен. Повторите через несколько секунд.'));
  };

  return (
    <div className="pairing-screen">
      <header className="pairing-screen__head">
        <BrandMark small />
        <strong>Tolva</strong>
        <LanguageSwitcher compact />
      </header>
      <main className="pairing-screen__card">
        {onBack && (
          <Button variant="ghost" size="sm" className="pairing-screen__back" onClick={onBack}>
            <ArrowLeft size={16} />
            {t('Назад')}
          </Button>
        )}
        <div>
          <span className="eyebrow">{t('Защищённое подключение')}</span>
          <h1>{t('Подключение к вашему Tolva')}</h1>
          <p>
            {t(
              'Введите одноразовый код из настроек Tolva. После подключения у этого браузера будет своя сессия.',
            )}
          </p>
        </div>
        {unreachable ? (
          <>
            <UnavailableState
              title={t('Tolva не отвечает')}
              description={t(
                'Проверьте, что движок доступен на этом устройстве, и повторите. Введённый код сохранится.',
              )}
              onRetry={retry}
              busy={isChecking}
            />
            {error && <FormError>{error}</FormError>}
          </>
        ) : (
          <form onSubmit={send}>
            <TextField
              id="pairing-code"
              label={t('Код подключения')}
              placeholder="XXXX-XXXX-XXXX"
              autoComplete="one-time-code"
              autoCapitalize="characters"
              spellCheck={false}
              autoFocus={!initialCode}
              disabled={isBusy}
              value={code}
              onChange={(event) => setCode(event.target.value)}
              error={error}
              hint={t(
                'Код не хранится в этом браузере и убирается из адресной строки, как только ссылка открылась.',
              )}
            />
            <Button variant="primary" type="submit" disabled={isBusy || !code.trim()}>
              {isBusy && <Spinner />}
              {t(isBusy ? 'Подключаем…' : 'Подключить Tolva')}
            </Button>
          </form>
        )}
        <footer>
          <strong>{t('Где взять код подключения?')}</strong>
          <p>{t('На компьютере: Tolva → Настройки → Устройства → «Создать код».')}</p>
        </footer>
      </main>
    </div>
  );
}
