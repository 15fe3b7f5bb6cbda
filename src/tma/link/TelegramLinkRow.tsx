import { Send } from 'lucide-react';
import { type FormEvent, useEffect, useState } from 'react';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord } from '../../engine/records/coerce';
import { AppModal } from '../../shell/kit/AppModal';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { TextField } from '../../shell/kit/TextField';
import { useTmaText } from '../phrases';
import { linkTexts, useLink } from './useLink';
import '../../shell/kit/Button.css';

/** For a code that Telegram shows on another device; left out where the engine has no Telegram. */
export function TelegramLinkRow() {
  const say = useTmaText();
  const [isOffered, setIsOffered] = useState(false);
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => {
    if (document.documentElement.dataset.tma) return;
    void fetchEngineJson('/api/auth/telegram-miniapp/link').then(({ ok, body }) =>
      setIsOffered(ok && asRecord(body).available === true),
    );
  }, []);
  if (!isOffered) return null;
  return (
    <>
      <SettingsRow
        icon={<Send />}
        label={say('Привязать Telegram')}
        opensDialog
        onClick={() => setIsOpen(true)}
      />
      {isOpen && <CodeDialog onClose={() => setIsOpen(false)} />}
    </>
  );
}

function CodeDialog({ onClose }: { onClose: () => void }) {
  const say = useTmaText();
  const { state, link } = useLink();
  const [code, setCode] = useState('');
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void link(code.trim());
  };
  const isDone = state === 'done';
  const hasFailed = !isDone && state !== 'idle' && state !== 'busy';
  return (
    <AppModal title={say(isDone ? 'Telegram привязан' : 'Привязать Telegram')} onClose={onClose}>
      <form onSubmit={submit}>
        {isDone ? (
          <p role="status">{say(linkTexts.done)}</p>
        ) : (
          <TextField
            label={say('Код привязки')}
            hint={say(linkTexts.idle)}
            error={hasFailed && say(linkTexts[state])}
            value={code}
            maxLength={64}
            autoFocus
            autoComplete="off"
            autoCapitalize="characters"
            spellCheck={false}
            onChange={(event) => setCode(event.target.value)}
          />
        )}
        <footer className="dialog-actions">
          <button type="button" className="button button--ghost" onClick={onClose}>
            {say(isDone ? 'Закрыть' : 'Не сейчас')}
          </button>
          {!isDone && (
            <button
              type="submit"
              className="button button--primary"
              disabled={!code.trim() || state === 'busy'}
            >
              {say(state === 'busy' ? 'Привязываем…' : 'Привязать')}
            </button>
          )}
        </footer>
      </form>
    </AppModal>
  );
}
