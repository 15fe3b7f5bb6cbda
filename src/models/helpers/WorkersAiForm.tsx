/*
 * Collects a Cloudflare account ID and token and sends them together to the settings store. Both
 * live only in the state of this form until they are submitted, and the button stays disabled
 * until they look complete. Whether the account is connected is told by the parent, so a
 * successful submit does not set the pill by itself.
 */
import { Cloud } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardActions } from '../CardActions';
import { SecretField } from '../formFields';
import { WORKERS_AI_ACCOUNT_RE } from './helperModes';

/** Connects the helper models of a Cloudflare account. */
export function WorkersAiForm({ isConnected }: { isConnected: boolean }) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const [account, setAccount] = useState('');
  const [token, setToken] = useState('');
  const { running, run, error } = useAction();
  // Links the section to its heading, so that assistive technology announces it by that name.
  const headingId = useId();
  // Checks the trimmed values, the same ones that connect sends, so spaces around a pasted ID do
  // no harm. The ID must be exactly 32 hexadecimal digits in either case; the token only has to be
  // non-blank.
  const isComplete = token.trim() !== '' && WORKERS_AI_ACCOUNT_RE.test(account.trim());

  const connect = async (event: FormEvent) => {
    event.preventDefault();
    const decider = { workersAiToken: token.trim(), workersAiAccountId: account.trim() };
    const isDone = await run('connect', () => settingsStore.saveConfig({ decider }));
    // The token is dropped whether or not the request succeeded, which also disables the button
    // until a new one is typed. The account ID is cleared only on success, so after an error just
    // the token has to be entered again.
    setToken('');
    if (isDone) setAccount('');
  };

  return (
    <section className="advanced-card__part" aria-labelledby={headingId}>
      <header className="settings-card__head">
        <span className="eyebrow">{t('Отдельное подключение')}</span>
        <h3 id={headingId}>{t('Cloudflare Workers AI')}</h3>
        {isConnected && <Pill tone="success">{t('Настроено')}</Pill>}
        <Cloud aria-hidden="true" />
      </header>
      <p>
        {t(
          'Токен и Account ID из 32 знаков проверяет движок. Токен никогда не возвращается в интерфейс.',
        )}
      </p>
      <form onSubmit={connect}>
        <div className="advanced-card__pair">
          <TextField
            label={t('ID аккаунта')}
            autoComplete="off"
            spellCheck={false}
            placeholder={t('32 знака')}
            value={account}
            onChange={({ target }) => setAccount(target.value)}
          />
          <SecretField label={t('Новый токен')} value={token} onChange={setToken} />
        </div>
        {error && <p role="alert">{error}</p>}
        <CardActions isBusy={running !== null}>
          <Button type="submit" disabled={running !== null || !isComplete}>
            {running && <Spinner />}
            {t('Подключить Cloudflare')}
          </Button>
        </CardActions>
      </form>
    </section>
  );
}
