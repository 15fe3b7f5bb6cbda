/*
 * Guides the user through connecting their own server. The list of computers decides the way: if
 * it offers this server type, the enrolment steps appear, otherwise the SSH panel does. During
 * enrolment the useEnrolment hook supplies the code, its remaining time and finally the connected
 * server, whose arrival replaces the steps with a confirmation. The user leaves either way through
 * onDone.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import { writeClipboardText } from '../../content/clipboard';
import { formatMinutesSeconds } from '../../i18n/formatMinutesSeconds';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { CopyLabel } from '../../shell/kit/CopyLabel';
import { Skeleton } from '../../shell/kit/Skeleton';
import { PackagePicker } from '../packages/PackagePicker';
import { StatusChip } from '../shared/ComputerStatusPill';
import { type ComputerRecord, computerRowTitle } from '../shared/computerRecord';
import { useComputerListPoll } from '../shared/useComputerListPoll';
import { installCommand } from './installCommand';
import { SshServersPanel } from './SshServersPanel';
import { useEnrolment } from './useEnrolment';
import './servers.css';

interface ByoVpsSetupProps {
  /**
   * Called only when the user presses the finish button, not when the server connects.
   */
  onDone: () => void;
  /** Called when a package is being installed on the new server. */
  onPackage?: (computer: ComputerRecord) => void;
}

/**
 * Connects the user's own server: with a one-time code if the engine supports it, otherwise by
 * SSH.
 */
export function ByoVpsSetup(props: ByoVpsSetupProps) {
  const { t } = useI18n();
  const { data, error } = useComputerListPoll(undefined, 60_000);
  // The SSH form starts open, and the panel can change that through its callback.
  const [isFormOpen, setFormOpen] = useState(true);
  // The error is shown only while there is no list at all. Once data exists, a later error does
  // not replace the screen and so does not interrupt the setup.
  if (!data) return error ? <p role="alert">{error}</p> : <Skeleton label={t('Загружаем…')} />;
  // The enrolment is a component of its own, so its hook runs only when the engine offers this way
  // and SSH users never request a code.
  if (data.offers.includes('byo_vps')) return <ServerEnrolment {...props} />;
  return (
    <div className="t21-where" data-t21-vps="">
      <SshServersPanel formOpen={isFormOpen} onFormOpen={setFormOpen} />
      <div>
        <Button data-t21-vps-finish="" onClick={props.onDone}>
          {t('Готово')}
        </Button>
      </div>
    </div>
  );
}

function ServerEnrolment({ onDone, onPackage }: ByoVpsSetupProps) {
  const { t } = useI18n();
  // A failed request and an expired code are separate facts: the hint below shows a failure first,
  // and the expiry only when no code is left.
  const { code, isExpired, leftMs, hasFailed, issue, server } = useEnrolment();
  // One value serves both copy buttons, so at most one of them is marked as copied: copying the
  // code removes the mark from the command.
  const [copied, setCopied] = useState<'command' | 'code' | null>(null);
  // The mark is set only after the clipboard write has succeeded. A failed write clears it, even
  // if an earlier copy had worked.
  const copy = async (what: 'command' | 'code', text: string) =>
    setCopied((await writeClipboardText(text)) ? what : null);
  const renewCode = () => {
    // The mark would otherwise carry over to the new code, which has not been copied yet.
    setCopied(null);
    void issue();
  };

  // Once a server is known, the command and the code are no longer rendered. The package picker
  // appears only if the caller passed onPackage, and that callback receives this server once a
  // package is applied.
  if (server) {
    return (
      <div className="t21-where" data-t21-vps-done="">
        <h3>
          <Check aria-hidden="true" /> {t('Сервер подключён')}
        </h3>
        <p>
          {`${computerRowTitle(server)} · `}
          <StatusChip text={t('В сети')} tone="green" pulse />
        </p>
        {onPackage && (
          <PackagePicker computerId={server.computerId} onApplied={() => onPackage(server)} />
        )}
        <div>
          <Button data-t21-vps-finish="" onClick={onDone}>
            {t('Готово')}
          </Button>
        </div>
      </div>
    );
  }

  // Used only when there is neither a code nor a failure. It separates a code that has run out
  // from one that is still being fetched.
  const codeStatusText = isExpired ? t('Срок кода истёк') : t('Готовим код…');
  // The command and the code are separate steps with separate copy buttons, because the code must
  // be typed at the server's prompt and not become part of the command. The button for a new code
  // is always present, so it also serves as the retry after a failure. The last step has no
  // button: it stays on "waiting" until the hook returns a server and the branch above takes over.
  return (
    <div className="t21-where" data-t21-vps="">
      <ol className="vps-steps">
        <li>
          <div className="t21-part">
            <strong>{t('Открой терминал сервера и вставь команду')}</strong>
            <pre className="vps-code" translate="no" data-t21-command="">
              {installCommand()}
            </pre>
            <div className="t21-actions">
              <Button
                size="sm"
                data-t21-copy-command=""
                onClick={() => copy('command', installCommand())}
              >
                <CopyLabel isCopied={copied === 'command'}>{t('Скопировать')}</CopyLabel>
              </Button>
              <span className="t21-hint">{t('Команда одна для всех, секретов в ней нет.')}</span>
            </div>
          </div>
        </li>
        <li>
          <div className="t21-part">
            <strong>{t('Когда сервер спросит код, вставь этот')}</strong>
            {code && (
              <pre className="vps-code" translate="no" data-t21-code="">
                {code.code}
              </pre>
            )}
            {(hasFailed || !code) && (
              <p className="t21-hint">
                {hasFailed ? t('Не получилось получить код. Попробуй ещё раз.') : codeStatusText}
              </p>
            )}
            <div className="t21-actions">
              {code && (
                <Button size="sm" data-t21-copy-code="" onClick={() => copy('code', code.code)}>
                  <CopyLabel isCopied={copied === 'code'}>{t('Скопировать код')}</CopyLabel>
                </Button>
              )}
              {code && (
                <span className="t21-hint">
                  {t('Код действует ещё {value0}', { value0: formatMinutesSeconds(leftMs) })}
                </span>
              )}
              <Button size="sm" variant="ghost" data-t21-new-code="" onClick={renewCode}>
                {t('Новый код')}
              </Button>
            </div>
            <p className="t21-hint">
              {t(
                'Вставляй код только в окно сервера, когда он спросит. Не добавляй его в команду.',
              )}
            </p>
          </div>
        </li>
        <li>
          <div className="t21-part">
            <strong>{t('Ждём подключения…')}</strong>
            <p className="t21-hint">
              {t('Как только сервер выйдет на связь, он сам появится в списке.')}
            </p>
            <StatusChip text={t('Ждём сервер')} tone="orange" data-t21-waiting="" />
          </div>
        </li>
      </ol>
    </div>
  );
}
