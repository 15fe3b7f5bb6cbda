/*
 * Renders a row for each request, with buttons to grant access, decline or raise the limit. The
 * first two go through respond, which sends the answer, shows a toast, takes the row off the list
 * and then reloads. Raising the limit sends nothing from here and hands the invite to the parent
 * instead. The invite that holds the guest's grant decides which buttons a row gets.
 */
import { SharingApi } from '../../engine/endpoints/sharing';
import type { AccessRequest } from '../../engine/records/accessRequest';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Row } from '../../shell/kit/Row';
import type { Action } from '../../shell/kit/useAction';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { findAccessRequestText, isLimitRequest } from '../accessRequestTexts';
import { formatLimit } from '../limitTexts';
import { showSharingToast } from '../SharingToastHost';
import { budgetUnit, type InviteRow, maskEmail, shortDate } from './inviteRows';

interface AccessRequestsProps {
  requests: AccessRequest[];
  /**
   * The console passes an empty array until the codes have loaded. Rows then find no invite and
   * have no button for the limit.
   */
  invites: InviteRow[];
  action: Action;
  onAnswered: (requestId: string) => void;
  reload: () => Promise<unknown>;
  /**
   * Takes the id of the matching invite, not that of the request.
   */
  onTopUp: (inviteId: string) => void;
}

/** Requests for access to a bot, for more time or for a higher limit. */
export function AccessRequests({
  requests,
  invites,
  action,
  onAnswered,
  reload,
  onTopUp,
}: AccessRequestsProps) {
  const { t } = useI18n();
  // The request id is the key of a running answer, so both answer buttons of that row are disabled
  // together while it is being sent.
  const { run, running } = action;
  // The next request moves into the place of the answered one.
  const isNew = useJustChanged(requests);
  // This return has to stay below the hooks, which React expects in the same order on each render.
  if (requests.length === 0) {
    return (
      <div data-r19-requests-empty="">
        <EmptyState
          compact
          title={t('Новых заявок нет')}
          description={t(
            'Когда кто-то нажмёт «Запросить доступ» на Витрине, заявка появится здесь.',
          )}
        />
      </div>
    );
  }
  // Builds a click handler. If send rejects, the toast and the removal are skipped, so the request
  // stays in the list and can be answered again.
  const respond = (id: string, send: (id: string) => Promise<unknown>, toast: string) => () =>
    run(id, async () => {
      await send(id);
      showSharingToast(toast);
      // The row goes before the reload starts, so it disappears even when the lists cannot be
      // loaded.
      onAnswered(id);
      await reload();
    });
  return (
    <ul className="rows" data-r19-requests="" data-new={isNew}>
      {requests.map((request) => {
        const { id, grantId, title, email, message, at, renews } = request;
        // Set only when the message is one of the known texts. Such a message is shown translated,
        // while any other appears as the guest wrote it.
        const presetText = message && findAccessRequestText(message);
        // A request without a grant id matches nothing. The invite is then undefined, which is not
        // null, so canExtend below stays true and access can be granted. The button for the limit
        // does need an invite and is left out.
        const invite = invites.find(({ grants }) =>
          grants.some((grant) => grantId !== null && grant.id === grantId),
        );
        // A guest whose access has no end date cannot get more time.
        const canExtend = invite?.endsAt !== null;
        const who = email ? maskEmail(email) : t('Гость');
        // Without an invite or a budget unit there is no limit to raise, so the button is omitted.
        const unit = invite && budgetUnit(invite);
        // The button for what the guest has requested comes first.
        const isLimitFirst = Boolean(unit && presetText && isLimitRequest(presetText));
        // Built once and placed either before or after the access button. For a preset text that
        // asks for a higher limit it comes first as the primary button. For one that asks for more
        // time, the access button is first and primary.
        const raiseLimitButton = invite && unit && (
          <Button
            size="sm"
            variant={isLimitFirst ? 'primary' : 'secondary'}
            onClick={() => onTopUp(invite.id)}
          >
            {t(unit === 'usd' ? '+ Пополнить' : 'Увеличить лимит')}
          </Button>
        );
        // The note drops its missing parts. A request without an email, a date or a preset text
        // shows just the word for a guest.
        return (
          <Row
            key={id}
            as="li"
            isMultiline
            data-r19-request-row={id}
            title={<strong>{title}</strong>}
            note={[who, at !== null && shortDate(at), presetText && t('отправлено кнопкой')]
              .filter(Boolean)
              .join(' · ')}
          >
            {message && <p className="access-message">«{presetText ? t(presetText) : message}»</p>}
            {canExtend && renews && (
              <p className="access-renews">
                {t('Лимит исчерпан. Вместе с доступом он начнётся заново: {value0}.', {
                  value0: formatLimit(renews) ?? '',
                })}
              </p>
            )}
            {isLimitFirst && raiseLimitButton}
            {canExtend && (
              <Button
                size="sm"
                variant={isLimitFirst ? 'secondary' : 'primary'}
                disabled={running === id}
                data-r19-approve=""
                onClick={respond(id, SharingApi.approve, t('Доступ выдан на 30 дней'))}
              >
                {t('Выдать доступ на 30д')}
              </Button>
            )}
            {!isLimitFirst && raiseLimitButton}
            <Button
              size="sm"
              disabled={running === id}
              data-r19-decline=""
              onClick={respond(id, SharingApi.decline, t('Заявка отклонена'))}
            >
              {t('Отклонить')}
            </Button>
          </Row>
        );
      })}
    </ul>
  );
}
