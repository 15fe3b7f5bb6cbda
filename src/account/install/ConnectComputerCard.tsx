/*
 * Takes an address and an optional one-time code, and sends the browser to that computer after a
 * confirmation. The card has two steps, and `place` decides which one is visible: while it is null
 * the form is shown, and a successfully parsed input replaces the form with `ConfirmTarget`. Going
 * back keeps the typed values for correction, while going ahead clears them. The user carries the
 * code over by hand, through the clipboard.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { writeClipboardText } from '../../content/clipboard';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { TextField } from '../../shell/kit/TextField';
import {
  type AddressProblem,
  type ComputerAddress,
  PAIRING_LINK_ERRORS,
  parseTypedComputer,
} from '../pairing/computerAddress';
import './ConnectComputerCard.css';

/**
 * The `Record` type makes the compiler demand a text for each kind of address. The texts are
 * passed through `t` when they are rendered.
 */
const kindTexts: Record<ComputerAddress['kind'], string> = {
  tailscale: 'Адрес Tailscale — доступен только вашим устройствам в сети Tailscale.',
  tolva: 'Адрес Tolva.',
  'custom-https': 'Свой HTTPS-адрес. Убедитесь, что это ваш компьютер.',
};

/**
 * `target` is the URL to open, while `host` is what the user gets to see and confirm. `code` may
 * be empty, and then the copy button is left out.
 */
type Target = ComputerAddress & { code: string; target: string };

/**
 * Calls `onBack` with true when the user goes ahead and with false when they return to the form.
 */
function ConfirmTarget({ place, onBack }: { place: Target; onBack: (isDone: boolean) => void }) {
  const { t } = useI18n();
  // Takes the result of the clipboard write, so the label changes only if that reports success.
  const [isCopied, setIsCopied] = useState(false);
  const go = useRef<HTMLButtonElement>(null);
  // The form and its focused button have just been removed. Without this, keyboard users would
  // lose their place; now Enter confirms.
  useEffect(() => go.current?.focus(), []);
  return (
    <>
      <h3>{t('Перейти на ваш компьютер: {value0}?', { value0: place.host })}</h3>
      <p>{t(kindTexts[place.kind])}</p>
      <p>
        {t(
          'Когда страница откроется, проверьте адрес в строке браузера и вставьте код на странице /pair.',
        )}
      </p>
      {place.code && (
        <Button size="sm" onClick={async () => setIsCopied(await writeClipboardText(place.code))}>
          {isCopied ? t('Код скопирован') : t('Скопировать код')}
        </Button>
      )}
      <div className="connect-computer__actions">
        <Button
          ref={go}
          variant="primary"
          onClick={() => {
            // Clears the form before leaving. `assign` only starts the navigation, so the address
            // and code would otherwise remain in the fields if this page stays open or is
            // restored.
            onBack(true);
            window.location.assign(place.target);
          }}
        >
          {t('Да, перейти')}
        </Button>
        <Button onClick={() => onBack(false)}>{t('Назад')}</Button>
      </div>
    </>
  );
}

/** Redirects to the pairing page of the user's computer. The code is never part of the URL. */
export function ConnectComputerCard() {
  const { t } = useI18n();
  const [address, setAddress] = useState('');
  const [code, setCode] = useState('');
  const [problem, setProblem] = useState<AddressProblem | null>(null);
  const [place, setPlace] = useState<Target | null>(null);
  const field = useRef<HTMLInputElement>(null);
  // Runs on mount and again when `place` goes back to null, so the address field has the focus
  // each time the form appears.
  useEffect(() => {
    if (!place) field.current?.focus();
  }, [place]);

  // Wraps a setter so that typing in either field removes the error, which was the result of
  // parsing both fields together.
  const type = (change: (text: string) => void) => (text: string) => {
    setProblem(null);
    change(text);
  };
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Both fields are read together, because a pasted link can already contain the code.
    const read = parseTypedComputer(address, code, window.location.origin);
    if (read.ok) setPlace(read.value);
    else setProblem(read.reason);
  };
  const returnToForm = (isDone: boolean) => {
    setPlace(null);
    if (!isDone) return;
    setAddress('');
    setCode('');
  };

  return (
    <section className="connect-computer">
      <h2>{t('Подключите телефон к Tolva на компьютере')}</h2>
      {place ? (
        <ConfirmTarget place={place} onBack={returnToForm} />
      ) : (
        <>
          <p>
            {t(
              'Откройте Tolva на компьютере и отсканируйте QR камерой телефона — или вставьте ссылку ниже.',
            )}
          </p>
          <ol>
            <li>
              {t('На компьютере: Tolva → Настройки → Устройства → «Создать код подключения».')}
            </li>
            <li>{t('Отсканируйте QR камерой телефона — или вставьте ссылку сюда.')}</li>
          </ol>
          <form onSubmit={submit}>
            <TextField
              ref={field}
              label={t('Ссылка или адрес компьютера')}
              placeholder="https://my-mac.tailnet.ts.net/pair#code=…"
              inputMode="url"
              autoComplete="off"
              autoCapitalize="none"
              autoCorrect="off"
              spellCheck={false}
              value={address}
              onChange={(event) => type(setAddress)(event.target.value)}
              error={problem && t(PAIRING_LINK_ERRORS[problem])}
            />
            <TextField
              label={t('Одноразовый код (если его нет в ссылке)')}
              autoComplete="one-time-code"
              autoCapitalize="characters"
              spellCheck={false}
              value={code}
              onChange={(event) => type(setCode)(event.target.value)}
            />
            <Button variant="primary" type="submit">
              {t('Продолжить')}
            </Button>
          </form>
        </>
      )}
    </section>
  );
}
