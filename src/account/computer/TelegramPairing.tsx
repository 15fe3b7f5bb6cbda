/*
 * Offers two ways to link: type a code that the bot sent, or create one here and send it to the
 * bot. The typed code, the issued code and the requests live in the bridge object from the parent,
 * while the chosen way and history scope are local. Both ways share one scope, which goes along
 * with the redeem or issue call. Once a code exists, the issuing side shows it with a countdown
 * and turns to a renew button when it expires.
 */
import { useRef, useState } from 'react';
import { useCopy } from '../../content/useCopy';
import { formatMinutesSeconds } from '../../i18n/formatMinutesSeconds';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { CopyLabel } from '../../shell/kit/CopyLabel';
import { Pill } from '../../shell/kit/Pill';
import { Segmented } from '../../shell/kit/Segmented';
import { TextField } from '../../shell/kit/TextField';
import { useInheritFocus } from '../../shell/kit/useInheritFocus';
import { useNow } from '../../shell/kit/useNow';
import type { IssuedCode } from './telegramBridge';
import {
  formatTelegramPairCodeInput,
  type HistoryScope,
  TELEGRAM_HISTORY_SCOPES,
  TELEGRAM_SCOPE_TEXT,
  telegramBotDeepLink,
} from './telegramRules';
import type { TelegramBridge } from './useTelegramBridge';

interface ScopePickerProps {
  value: HistoryScope;
  onChange: (scope: HistoryScope) => void;
  /**
   * Groups the radio buttons: inputs with the same name exclude each other, so two pickers on one
   * page would need different names.
   */
  name: string;
}

/**
 * A controlled radio group: it keeps no choice of its own, and the checked option follows value.
 * The 'full_history' option carries the default mark, which must agree with the initial scope set
 * in TelegramPairing.
 */
function TelegramContextScopePicker({ value, onChange, name }: ScopePickerProps) {
  const { t } = useI18n();
  return (
    <fieldset className="tgb84-scopes">
      <legend>{t('Что бот знает на этом компьютере')}</legend>
      {TELEGRAM_HISTORY_SCOPES.map((scope) => {
        // Holds translation keys, so both texts pass through t. Every scope in the list needs an
        // entry here, or the destructuring throws.
        const { title, description } = TELEGRAM_SCOPE_TEXT[scope];
        return (
          <label key={scope}>
            <input
              type="radio"
              name={name}
              value={scope}
              checked={scope === value}
              onChange={() => onChange(scope)}
            />
            <span>
              <strong>{t(title)}</strong>{' '}
              {scope === 'full_history' && <Pill>{t('По умолчанию')}</Pill>}
              <small>{t(description)}</small>
            </span>
          </label>
        );
      })}
    </fieldset>
  );
}

interface CodeBoxProps {
  /**
   * The expiry is compared with the current time, so it is a moment in milliseconds, not a
   * duration.
   */
  issued: IssuedCode;
  isBusy: boolean;
  onRenew: () => void;
}

/**
 * Shows an issued code for as long as it works. After the expiry the copy button and the bot link
 * are replaced by the renew button, so a dead code is not sent by accident, though its text stays
 * visible.
 */
function CodeBox({ issued: { code, expiresAt }, isBusy, onRenew }: CodeBoxProps) {
  const { t } = useI18n();
  // Milliseconds that remain, worked out anew on each render instead of being counted down, so a
  // late tick cannot make it drift. A fresh 15-minute code starts at 900,000, shown as 15:00.
  const left = expiresAt - useNow(1000);
  // Zero counts as expired, so the countdown and the renew button are never shown together.
  const isExpired = left <= 0;
  const { isCopied, copy } = useCopy();
  // The box has tabIndex -1, so code can focus it although the Tab key skips it. It takes the
  // place of the button that asked for the code, which leaves the page at that moment.
  const box = useRef<HTMLDivElement>(null);
  useInheritFocus(box);
  return (
    <div
      ref={box}
      className="tgb84-code"
      tabIndex={-1}
      data-seq84-code=""
      data-seq84-expired={isExpired}
    >
      <span>{t('Ваш код')}</span>
      <output>{code}</output>
      {isExpired ? (
        <>
          <p>{t('Код истёк. Получите новый — это бесплатно и мгновенно.')}</p>
          <Button disabled={isBusy} onClick={onRenew}>
            {t('Новый код')}
          </Button>
        </>
      ) : (
        <>
          <small>{t('Действует ещё {time}', { time: formatMinutesSeconds(left) })}</small>
          <div className="settings-card__actions">
            <Button onClick={() => copy(code)}>
              <CopyLabel isCopied={isCopied}>{t('Скопировать код')}</CopyLabel>
            </Button>
            <a
              className="button button--primary button--md"
              href={telegramBotDeepLink(code)}
              target="_blank"
              rel="noopener noreferrer"
            >
              {t('Открыть @tolvaagent')}
            </a>
          </div>
          <small>{t('Отправьте этот код в @tolvaagent или нажмите «Открыть @tolvaagent».')}</small>
        </>
      )}
    </div>
  );
}

/** Links this computer with a code from the Telegram bot, or creates a code for the bot. */
export function TelegramPairing({ bridge }: { bridge: TelegramBridge }) {
  const { t } = useI18n();
  // The field shows typed, and each keystroke is formatted before it is stored. The limit of 11
  // characters is the full length of TLV-XXXX-XX: 3 + 1 + 4 + 1 + 2.
  const { issued, typed, isBusy, redeem, issue } = bridge;
  const [way, setWay] = useState<'redeem' | 'issue'>('redeem');
  // Stays the same when the user switches ways. Renewing an expired code sends the scope selected
  // at that moment.
  const [scope, setScope] = useState<HistoryScope>('full_history');
  // Built once and placed in whichever branch is shown. While an issued code is on screen the
  // picker is absent, as that code was requested with a scope already.
  const picker = (
    <TelegramContextScopePicker value={scope} onChange={setScope} name={`tgb84-${way}`} />
  );
  return (
    <div className="tgb84-pairing">
      <Segmented
        label={t('Как подключить')}
        value={way}
        options={[
          { value: 'redeem', label: t('У меня есть код из Telegram') },
          { value: 'issue', label: t('Получить код для Telegram') },
        ]}
        onChange={(next) => {
          setWay(next);
          // An error about a refused code would make no sense beside the other way, so it goes
          // away with the switch.
          bridge.clearError();
        }}
      />
      {way === 'redeem' && (
        <form
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and reload the page.
            event.preventDefault();
            // Drops a submit that arrives while a request is running, so one code is not redeemed
            // twice.
            if (!isBusy) void redeem(scope);
          }}
        >
          <TextField
            label={t('Код из @tolvaagent')}
            placeholder="TLV-XXXX-XX"
            maxLength={11}
            autoComplete="one-time-code"
            autoCapitalize="characters"
            spellCheck={false}
            value={typed}
            onChange={({ target }) => bridge.type(formatTelegramPairCodeInput(target.value))}
            hint={t(
              'Напишите /connect в @tolvaagent или нажмите «Подключить компьютер» — бот пришлёт код.',
            )}
          />
          {picker}
          <Button type="submit" variant="primary" disabled={isBusy}>
            {t('Подключить')}
          </Button>
        </form>
      )}
      {way === 'issue' && issued && (
        <CodeBox issued={issued} isBusy={isBusy} onRenew={() => issue(scope)} />
      )}
      {way === 'issue' && !issued && (
        <>
          {picker}
          <Button variant="primary" disabled={isBusy} onClick={() => issue(scope)}>
            {t('Получить код')}
          </Button>
        </>
      )}
      <p>{t('Подтвердите подключение кнопкой «Да» в Telegram')}</p>
      <small>{t('Без вашего «Да» в вашем Telegram ничего не подключится.')}</small>
    </div>
  );
}
