/*
 * Shows an alert card that explains what a deletion breaks and asks for a second press. The step
 * lives in the parent's deletion state: the card dispatches 'cancel' itself but leaves the
 * deletion to onConfirm, then shows a spinner or the error that comes back through state. While
 * mounted, it also takes over the keyboard focus and the Escape key.
 */
import { useEffect, useRef } from 'react';
import type { Bot } from '../../engine/records/types';
import type { VaultSecret } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import {
  type VaultDeleteAction,
  type VaultDeleteState,
  type VaultKind,
  vaultBotsSummary,
} from './vaultRules';

interface VaultDeleteConfirmProps {
  kind: VaultKind;
  record: Pick<VaultSecret, 'id' | 'bots'>;
  label: string;
  bots: Bot[];
  state: VaultDeleteState;
  dispatch: (action: VaultDeleteAction) => void;
  onConfirm: () => void;
}

/** Warns which bots lose access before a record is permanently deleted. */
export function VaultDeleteConfirm({
  kind,
  record,
  label,
  bots,
  state,
  dispatch,
  onConfirm,
}: VaultDeleteConfirmProps) {
  const { t } = useI18n();
  const card = useRef<HTMLDivElement>(null);
  const isBusy = state.step === 'busy';
  const { all, names } = vaultBotsSummary(record.bots, bots);
  const title = t('Удалить «{value0}» из Vault?', { value0: label });

  // Must have the same form as the data-vault-delete-r13 attribute that VaultList puts on its
  // delete button, for example "secret:a1", because the focus finds its way back through it.
  const recordKey = `${kind}:${record.id}`;
  // This card replaces the delete button while it is open, so the focus moves to the card and
  // back.
  useEffect(() => {
    // The first button in the card is Cancel, so pressing Enter right after opening does not
    // delete anything.
    card.current?.querySelector('button')?.focus({ preventScroll: true });
    // This cleanup runs after the card has left the page, when the list has drawn the delete
    // button again. After a successful deletion the row may be gone, and the optional call then
    // does nothing.
    return () =>
      document.querySelector<HTMLElement>(`[data-vault-delete-r13="${recordKey}"]`)?.focus();
  }, [recordKey]);

  useEffect(() => {
    card.current?.scrollIntoView({ block: 'nearest' });
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // The listener sits on window in the capture phase, so it runs before handlers deeper in the
      // page. Stopping the event here keeps the same Escape from also closing something around the
      // card.
      event.preventDefault();
      event.stopImmediatePropagation();
      // Needs no check for a running deletion, since vaultDeleteReducer ignores 'cancel' in the
      // busy step.
      dispatch({ type: 'cancel' });
    };
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, [dispatch]);

  // The names can be empty in two ways: the record is bound to no bot, or it is bound to 'all' in
  // a workspace without bots. The flag all tells them apart.
  const describeLostAccess = () => {
    const value0 = names.join(', ');
    if (!all && names.length === 0) return t('Сейчас доступа к записи нет ни у одного бота.');
    if (names.length === 0) return t('Доступ потеряют все боты.');
    return all
      ? t('Доступ потеряют все боты: {value0}.', { value0 })
      : t('Доступ потеряют боты: {value0}.', { value0 });
  };
  return (
    <div
      ref={card}
      className="vault-confirm-r13"
      data-vault-confirm-r13={recordKey}
      role="alertdialog"
      aria-live="assertive"
      aria-label={title}
    >
      <strong>{title}</strong>
      <ul>
        <li>{describeLostAccess()}</li>
        <li>
          {kind === 'secret'
            ? t(
                'Серверы MCP и интеграции с этим ключом перестанут подключаться. После удаления Tolva покажет, какие серверы MCP остались без ключа.',
              )
            : t('Боты больше не смогут входить на {value0} с этим логином.', { value0: label })}
        </li>
        <li>{t('Временный файл, который уже передан боту, истечёт в течение 24 ч.')}</li>
      </ul>
      <p data-vault-irreversible-r13b="" data-vault-irreversible-r14="">
        {t(
          'Удаление необратимо — восстановить значение из Tolva нельзя. Убедитесь, что у вас есть резервная копия ключа и, если применимо, способ восстановления 2FA (TOTP).',
        )}
      </p>
      {state.step === 'error' && (
        <p role="alert">{t('Не удалось удалить: {value0}', { value0: state.message })}</p>
      )}
      <div className="settings-card__actions">
        <Button disabled={isBusy} onClick={() => dispatch({ type: 'cancel' })}>
          {t('Отмена')}
        </Button>
        <Button variant="danger" disabled={isBusy} onClick={onConfirm}>
          {isBusy && <Spinner />}
          {isBusy ? t('Удаляем…') : t('Подтвердить удаление')}
        </Button>
      </div>
    </div>
  );
}
