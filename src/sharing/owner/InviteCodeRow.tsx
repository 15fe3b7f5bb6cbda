/*
 * Renders one invite as a list row with its badges, usage, guests, quick actions and menu. Actions
 * take two paths: pausing and extending call `runAction` directly, while topping up, changing the
 * model, embedding and revoking first ask the parent to open a panel through `onPanelChange`. The
 * row holds no state of its own, so the open panel and the busy flag come from the parent. Each
 * action also passes the changed invite fields, which lets the parent show the result.
 */
import { Pause, Play } from 'lucide-react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { MoreMenu, type MoreMenuItem } from '../../shell/kit/MoreMenu';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { copyLink } from '../copyLink';
import { ShareActions } from '../ShareActions';
import { showSharingToast } from '../SharingToastHost';
import { InvitePanel, type PanelKind, type RunInviteAction } from './InvitePanel';
import {
  budgetUnit,
  describeGuestUsage,
  describeUsage,
  extendAccess,
  extensionKey,
  type InviteRow,
} from './inviteRows';

interface InviteCodeRowProps {
  invite: InviteRow;
  /**
   * Disables the buttons that send a request. Buttons that only open a panel stay enabled.
   */
  isBusy: boolean;
  panel: PanelKind | null;
  /** Opens a panel. Null closes the open one. */
  onPanelChange: (kind: PanelKind | null) => void;
  runAction: RunInviteAction;
}

/**
 * A revoked invite keeps its title, usage and guest list, but loses the menu, the actions, the
 * link and the panel. The panel is hidden even if the parent still passes a `panel` value, so a
 * row that becomes revoked cannot keep showing a form for it.
 */
export function InviteCodeRow(props: InviteCodeRowProps) {
  const { t } = useI18n();
  const { invite, panel, onPanelChange, runAction, isBusy } = props;
  const { id, name, preset, status, link, code, botName, grants, spent } = invite;
  const isRevoked = status === 'revoked';
  return (
    <Row
      as="li"
      isMultiline
      className={isRevoked ? 'r19-code-row is-revoked' : 'r19-code-row'}
      data-r19-code-row={id}
      title={<strong>{name}</strong>}
      aside={
        <>
          {preset && <Pill>{t(preset.badge)}</Pill>}
          {status === 'paused' && <Pill tone="warning">{t('r20a.pause')}</Pill>}
          {isRevoked && <Pill tone="danger">{t('Отозван')}</Pill>}
        </>
      }
      note={
        <span data-seq85-console-tokens={spent === null ? '' : undefined}>
          {describeUsage(invite)}
        </span>
      }
      facts={
        !isRevoked &&
        invite.isShutToNew &&
        t(
          'Ссылка закрыта для новых людей: кому-то из пришедших по ней закрыт доступ. Для новых нужна новая ссылка.',
        )
      }
      actions={!isRevoked && <InviteMenu invite={invite} onPanelChange={onPanelChange} />}
    >
      {grants.length > 0 && (
        <ul className="invite-guests" aria-label={t('Гости')}>
          {grants.map((grant) => (
            <li key={grant.id}>{describeGuestUsage(grant, invite)}</li>
          ))}
        </ul>
      )}
      {!isRevoked && (
        <>
          <InviteActions {...props} />
          <ShareActions compact url={link} code={code} botName={botName} testId={id} />
          {panel && (
            <InvitePanel
              kind={panel}
              invite={invite}
              isBusy={isBusy}
              runAction={runAction}
              onClose={() => onPanelChange(null)}
            />
          )}
        </>
      )}
    </Row>
  );
}

/**
 * Which buttons appear depends on the invite: topping up needs a budget unit, extending needs at
 * least one lease, and changing the model needs an account. Only the pause button is
 * unconditional.
 */
function InviteActions({ invite, isBusy, panel, onPanelChange, runAction }: InviteCodeRowProps) {
  const { t } = useI18n();
  const { id, status, leases, accountId } = invite;
  // Null hides the top-up button. The unit also selects its text: 'usd' adds to a budget, while
  // the other unit raises a limit.
  const unit = budgetUnit(invite);
  const isPaused = status === 'paused';
  // The request, the toast and the local change all derive from the same `isPaused`, so they must
  // stay in step. A paused invite sends 'resume' and becomes 'active'; any other status that
  // reaches this button sends 'pause' and becomes 'paused'.
  const togglePause = () =>
    runAction(
      () => SharingApi.inviteAction(id, isPaused ? 'resume' : 'pause'),
      t(isPaused ? 'Доступ возобновлён' : 'Доступ на паузе'),
      { status: isPaused ? 'active' : 'paused' },
    );
  // Sends one request per lease, all at once. `Promise.all` rejects as soon as one of them fails,
  // so the toast and the changes from `extendAccess` follow only when every lease was extended.
  // The button is hidden without leases, so an empty list cannot pass as a success.
  const extend = () =>
    runAction(
      () =>
        Promise.all(leases.map((lease) => SharingApi.extendLease(lease.id, extensionKey(lease)))),
      t('Доступ продлён на 30 дней'),
      extendAccess(invite),
    );
  return (
    <>
      {unit && (
        <Button
          size="sm"
          aria-expanded={panel === 'topup'}
          data-r19-topup={unit === 'usd' ? '' : undefined}
          onClick={() => onPanelChange('topup')}
        >
          {t(unit === 'usd' ? '+ Пополнить' : 'Увеличить лимит')}
        </Button>
      )}
      {leases.length > 0 && (
        <Button size="sm" disabled={isBusy} data-r19-extend="" onClick={extend}>
          {t('+30д')}
        </Button>
      )}
      {/* If the shared pool pays, `accountId` is null and the model cannot be changed. The budget is then in dollars and would have no effect on an account with unknown prices. */}
      {accountId && (
        <Button
          size="sm"
          aria-expanded={panel === 'model'}
          data-r19-swap=""
          onClick={() => onPanelChange('model')}
        >
          {t('Сменить модель')}
        </Button>
      )}
      <Button
        size="sm"
        disabled={isBusy}
        aria-pressed={isPaused}
        data-r19-pause-code=""
        onClick={togglePause}
      >
        {isPaused ? <Play size={16} aria-hidden="true" /> : <Pause size={16} aria-hidden="true" />}
        {t(isPaused ? 'Продолжить' : 'r20a.pause')}
      </Button>
    </>
  );
}

/**
 * Holds the less frequent actions. It needs neither `runAction` nor `isBusy`, because its items
 * send no request to the invite themselves: embedding and revoking open panels.
 */
function InviteMenu({
  invite,
  onPanelChange,
}: Pick<InviteCodeRowProps, 'invite' | 'onPanelChange'>) {
  const { t } = useI18n();
  const { id, link, preset } = invite;
  const items: MoreMenuItem[] = [
    {
      label: t('Копировать ссылку'),
      isDisabled: !link,
      // The item is disabled without a link, so the fallback only satisfies the type. `void` marks
      // the promise as deliberately not awaited.
      onClick: () => void copyLink(link ?? ''),
    },
    ...(preset?.id === 'public_sealed'
      ? [
          {
            label: t('Обновить версию бота'),
            dataAttributes: { 'data-r19-update-version': '' },
            onClick: () =>
              showSharingToast(
                t(
                  'Получатели увидят новую версию бота со следующего сообщения — их переписка сохранится.',
                ),
              ),
          },
        ]
      : []),
    {
      label: t('Код для сайта (embed)'),
      dataAttributes: { 'data-r19-embed-open': '' },
      onClick: () => onPanelChange('embed'),
    },
    {
      label: t('Отозвать доступ'),
      dataAttributes: { 'data-r19-revoke': '' },
      danger: true,
      // Opens the confirmation and does not revoke yet. The request is sent by the button inside
      // that panel.
      onClick: () => onPanelChange('revoke'),
    },
  ];
  return (
    <MoreMenu
      label={t('r20a.more')}
      items={items}
      testId={id}
      triggerDataAttributes={{ 'data-r19-more': '' }}
      menuDataAttributes={{ 'data-r19-menu': '' }}
    />
  );
}
