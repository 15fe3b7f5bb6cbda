/*
 * Two views for signing in through a terminal. TerminalCommand offers a command to copy, folded
 * away in a disclosure, and TerminalWaiting shows a spinner while the result is awaited. Neither
 * starts or checks a sign-in itself.
 */
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Spinner } from '../../../shell/kit/Spinner';
import { CopyCommand } from '../dialogs/CopyCommand';
import { Disclosure } from '../dialogs/Disclosure';
import { claudeSignInCommand } from './signInRules';

interface TerminalCommandProps {
  command: string;
  /**
   * Handed on to CopyCommand, so the parent decides where a copying error is shown.
   */
  onError: (text: string) => void;
}

/** Shows the command with which users can sign in manually in a terminal. */
export function TerminalCommand({ command, onError }: TerminalCommandProps) {
  const { t } = useI18n();
  return (
    <section className="provider-part" data-provider-terminal-command="">
      <Disclosure label={t('Войти через Terminal')}>
        <p>
          {t(
            'Выполните эту команду в Terminal на компьютере, где запущен Tolva, затем нажмите «Проверить». Tolva только копирует команду и никогда её не запускает.',
          )}
        </p>
        <CopyCommand
          command={command}
          label={t('Скопировать команду входа')}
          onError={onError}
          commandAttributes={{ 'data-provider-terminal-code': '' }}
          buttonAttributes={{ 'data-provider-terminal-copy': '' }}
        />
      </Disclosure>
    </section>
  );
}

/** Shown until the sign-in in the terminal is complete. */
export function TerminalWaiting({ instance }: { instance: ProviderInstance }) {
  const { t } = useI18n();
  // Can be null, for example for an account with its own configDir that is not the default and has
  // no signInCommand. The spinner and heading then stand alone, since a general command could sign
  // in the wrong account.
  const command = claudeSignInCommand(instance);
  return (
    <section className="auth-flow" data-provider-terminal="waiting">
      <strong>
        <Spinner label={t('Ждём вход')} />
        {t('Завершите вход через Terminal')}
      </strong>
      {command && <code data-provider-terminal-waiting-command="">{command}</code>}
    </section>
  );
}
