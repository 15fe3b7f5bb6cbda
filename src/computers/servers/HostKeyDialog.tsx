/*
 * Renders the prompt in which the user accepts or refuses a server's host key, and leaves the
 * outcome to two callbacks. Whether `trusted` holds an earlier key selects between two versions: a
 * first contact, or a changed key with the old and the new one shown one above the other. The
 * component keeps no state of its own, so the caller decides when it appears and goes away.
 */
import { useId } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import type { UnconfirmedHostKey } from './useSshServers';

interface HostKeyDialogProps {
  hostKey: UnconfirmedHostKey;
  /**
   * Disables the trust button and adds a spinner to it, while rejecting stays possible.
   */
  isBusy: boolean;
  onTrust: () => void;
  onReject: () => void;
}

/** Asks the user to verify the host key of a server before Tolva signs in to it. */
export function HostKeyDialog({ hostKey, isBusy, onTrust, onReject }: HostKeyDialogProps) {
  const { t } = useI18n();
  // Prefixes the ids that link the title and the text to the `alertdialog`, so they do not clash
  // with other ids on the page.
  const id = useId();
  // A value in `trusted` also swaps the emphasis of the buttons: rejecting becomes primary and
  // trusting gets the danger variant. Without it, trusting is primary. The initial focus is on
  // rejecting in both cases.
  const { server, fingerprint, keyType, trusted } = hostKey;
  const address = `${server.username}@${server.host}:${server.port}`;
  return (
    <section
      className={trusted ? 'vps-key is-changed' : 'vps-key'}
      role="alertdialog"
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-text`}
      data-vps-tofu=""
    >
      <span className="eyebrow">{t('C9 · подтверждение ключа хоста')}</span>
      <h4 id={`${id}-title`}>
        {trusted
          ? t('Ключ сервера изменился: {value0}', { value0: address })
          : t('Новый сервер: {value0}', { value0: address })}
      </h4>
      <p id={`${id}-text`}>
        {trusted
          ? t(
              'Раньше сервер показывал другой ключ. Возможно, вместо него отвечает кто-то чужой. Доверять новому ключу стоит, только если сервер переустановили или вы сами сменили ключ.',
            )
          : t(
              'Tolva подключается к этому хосту впервые. Сверьте отпечаток с тем, что показывает сервер (ssh-keygen -lf /etc/ssh/ssh_host_*_key.pub). Доверять стоит только при полном совпадении.',
            )}
      </p>
      {trusted && (
        <>
          <small>{t('Прежний ключ')}</small>
          <pre translate="no">{trusted}</pre>
          <small>{t('Новый ключ')}</small>
        </>
      )}
      <pre translate="no" data-vps-fingerprint="">
        {[keyType, fingerprint].filter(Boolean).join(' ')}
      </pre>
      <div className="settings-card__actions">
        <Button
          autoFocus
          variant={trusted ? 'primary' : 'secondary'}
          data-vps-tofu-reject=""
          onClick={onReject}
        >
          {t('Не доверять')}
        </Button>
        <Button
          variant={trusted ? 'danger' : 'primary'}
          disabled={isBusy}
          data-vps-tofu-confirm=""
          onClick={onTrust}
        >
          {isBusy && <Spinner />}
          {t('Отпечаток совпадает — доверять')}
        </Button>
      </div>
    </section>
  );
}
