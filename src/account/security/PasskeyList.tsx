/*
 * Splits the account's passkeys into active and revoked ones and renders each group as its own
 * list, with revocation going through a confirmation dialog. The loaded status, the busy flag and
 * the action come from the `security` object of the parent; the only state kept here is the
 * passkey picked for revocation. Pressing a row's button stores that item, which mounts the
 * dialog, and confirming calls `revoke` with the item's id and the code that the dialog hands
 * over.
 */
import { useState } from 'react';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import type { PasskeyItem } from '../passkeys/listPasskeys';
import { ConfirmDialog } from './ConfirmDialog';
import type { Security } from './useSecurity';

/** The active and the revoked passkeys of the account. */
export function PasskeyList({ security }: { security: Security }) {
  const { t } = useI18n();
  const { status, support, isBusy, action, revoke } = security;
  // Null means that no dialog is open. The whole item is kept, because the dialog needs its label
  // for the text and its id for `revoke`.
  const [chosen, setChosen] = useState<PasskeyItem | null>(null);
  // Without a loaded status the list counts as empty, so the filters below need no check of their
  // own.
  const items = status?.items ?? [];
  // Both filters test the same field for truthiness, so an item lands in exactly one list: a null
  // or missing `revokedAt` means active.
  const active = items.filter(({ revokedAt }) => !revokedAt);
  const revoked = items.filter(({ revokedAt }) => revokedAt);
  // A creation date that cannot be formatted becomes a dash, while a missing last use is reported
  // in words as not used yet.
  const formatDates = ({ createdAt, lastUsedAt }: PasskeyItem) =>
    [
      `${t('Создан')}: ${formatDateTime(createdAt) ?? '—'}`,
      `${t('Последний вход')}: ${formatDateTime(lastUsedAt) ?? t('Ещё не использован')}`,
    ].join(' · ');
  return (
    <>
      {active.length > 0 && (
        <ul className="rows">
          {active.map((item) => (
            <Row
              key={item.id}
              as="li"
              isMultiline
              data-passkey-id={item.id}
              title={<strong>{item.label}</strong>}
              aside={item.backedUp && <Pill tone="success">{t('Синхронизирован')}</Pill>}
              note={formatDates(item)}
              actions={
                <Button
                  size="sm"
                  data-passkey-revoke=""
                  disabled={isBusy}
                  onClick={() => {
                    // The dialog receives this same action, so the result of an earlier attempt
                    // has to go before the dialog opens for another passkey.
                    action.clear();
                    setChosen(item);
                  }}
                >
                  {t('Отозвать')}
                </Button>
              }
            />
          ))}
        </ul>
      )}
      {active.length === 0 && support.supported && (
        <p>
          {t('Добавьте Passkey, чтобы входить быстрее и подтверждать полный доступ без пароля.')}
        </p>
      )}
      {revoked.length > 0 && (
        <details data-passkeys-revoked566="">
          <summary>{t('Показать отозванные ({value0})', { value0: revoked.length })}</summary>
          <ul className="rows">
            {revoked.map(({ id, label, revokedAt }) => (
              <Row
                key={id}
                as="li"
                title={label}
                aside={<Pill tone="muted">{t('Отозван')}</Pill>}
                note={`${t('Отозван')}: ${formatDateTime(revokedAt) ?? '—'}`}
              />
            ))}
          </ul>
        </details>
      )}
      {chosen && status && (
        <ConfirmDialog
          className="passkey-revoke496-modal"
          title={t('Отозвать Passkey?')}
          confirm={t('Отозвать Passkey')}
          marks={{ 'data-passkey-revoke-confirm': '' }}
          action={action}
          recovery={status.recovery2fa}
          onConfirm={(code) => revoke(chosen.id, code)}
          onClose={() => setChosen(null)}
        >
          {t(
            'Устройство «{value0}» больше не сможет подтверждать вход этим Passkey. Запись останется в истории, остальные способы входа не изменятся.',
            { value0: chosen.label },
          )}
        </ConfirmDialog>
      )}
    </>
  );
}
