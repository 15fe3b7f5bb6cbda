/*
 * Adds a settings row that opens a dialog for typing in a link code. The row asks the engine after
 * mounting whether linking is available, and renders nothing until the answer is yes. The dialog
 * hands the trimmed code to `useTelegramLink`, whose state picks the title, the error and the
 * buttons. If the engine can name the account, linking takes two submits: the first displays the
 * account, the second links it.
 */
import { Send } from 'lucide-react';
import { type FormEvent, useEffect, useState } from 'react';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord } from '../../engine/records/coerce';
import { AppModal } from '../../shell/kit/AppModal';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { TextField } from '../../shell/kit/TextField';
import { useTmaText } from '../useTmaText';
import { LinkedAccount } from './LinkedAccount';
import { linkTexts, useTelegramLink } from './useTelegramLink';
import '../../shell/kit/Button.css';

/**
 * Lets the user enter a link code that Telegram displays on another device. Hidden if the engine
 * does not support Telegram.
 */
export function TelegramLinkRow() {
  const getText = useTmaText();
  const [isAvailable, setIsAvailable] = useState(false);
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => {
    // Inside the Mini App the row stays hidden, and no request is sent.
    if (document.documentElement.dataset.tma) return;
    // Only the boolean `true` in a successful response reveals the row; a missing field keeps it
    // hidden.
    void fetchEngineJson('/api/auth/telegram-miniapp/link').then(({ ok, body }) =>
      setIsAvailable(ok && asRecord(body).available === true),
    );
  }, []);
  if (!isAvailable) return null;
  return (
    <>
      <SettingsRow
        icon={<Send />}
        label={getText('Привязать Telegram')}
        opensDialog
        onClick={() => setIsOpen(true)}
      />
      {isOpen && <CodeDialog onClose={() => setIsOpen(false)} />}
    </>
  );
}

/**
 * Mounted only while open, so closing it discards the typed code and the link state.
 */
function CodeDialog({ onClose }: { onClose: () => void }) {
  const getText = useTmaText();
  const [code, setCode] = useState('');
  // The account is tied to the exact code: after `ABCD` has shown a name, editing it to `ABCE`
  // hides the name, and the next submit looks up the new code before it links anything.
  const { state, account, confirm } = useTelegramLink(code.trim());
  const submit = (event: FormEvent) => {
    // Without this, the browser would submit the form itself and reload the page.
    event.preventDefault();
    void confirm();
  };
  const isDone = state === 'done';
  // `idle` comes back after a lookup that found an account, so it is no failure. What remains is
  // `signin`, `unconfirmed`, `expired` or `error`.
  const hasFailed = !isDone && state !== 'idle' && state !== 'busy';
  return (
    <AppModal
      title={getText(isDone ? 'Telegram привязан' : 'Привязать Telegram')}
      onClose={onClose}
    >
      <form onSubmit={submit}>
        {!isDone && (
          <TextField
            label={getText('Код привязки')}
            hint={getText(linkTexts.idle)}
            error={hasFailed && getText(linkTexts[state])}
            value={code}
            maxLength={64}
            autoFocus
            autoComplete="off"
            autoCapitalize="characters"
            spellCheck={false}
            onChange={(event) => setCode(event.target.value)}
          />
        )}
        <div role="status">
          {isDone && <p>{getText(linkTexts.done)}</p>}
          {account && <LinkedAccount account={account} />}
        </div>
        <footer className="dialog-actions">
          <button type="button" className="button button--ghost" onClick={onClose}>
            {getText(isDone ? 'Закрыть' : 'Не сейчас')}
          </button>
          {!isDone && (
            <button
              type="submit"
              className="button button--primary"
              disabled={!code.trim() || state === 'busy'}
              // The second click of a double click would confirm a name that nobody has read.
              onClick={(event) => event.detail > 1 && event.preventDefault()}
            >
              {getText(state === 'busy' ? 'Привязываем…' : 'Привязать')}
            </button>
          )}
        </footer>
      </form>
    </AppModal>
  );
}
