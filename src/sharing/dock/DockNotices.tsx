/*
 * Renders the three notices that replace the hints when a shared bot cannot go on: the loan has
 * ended, the owner's quota is protected, or the budget is used up. RentedBotDock picks one by the
 * `kind` of the dock state and spreads the same props into it, together with the result of
 * useAccessRequest. The notices hold no state of their own. Their buttons either send a request
 * through `ask`, switch to or connect the guest's own model, or emit a page event that asks for
 * the code view.
 */
import { emitPageEvent } from '../../engine/pageEvents';
import type { Lease } from '../../engine/records/lease';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { AccessRequestKind } from '../accessRequestTexts';
import { UnsentDraft } from '../UnsentDraft';
import type { DockState } from './dockState';
import type { RentedBotDockProps } from './RentedBotDock';

/**
 * Picks one variant of the union by its `kind`, so that a notice can read fields such as `stopPct`
 * or `unit` without checking the kind again.
 */
type State<Kind extends DockState['kind']> = Extract<DockState, { kind: Kind }>;

interface NoticeProps<Kind extends DockState['kind']>
  extends Pick<RentedBotDockProps, 'draft' | 'hasOwnModel' | 'onUseOwnModel' | 'onConnectModel'> {
  state: State<Kind>;
  lease: Lease;
  /**
   * Belongs to the current problem and disables the request buttons. It turns false when the
   * problem changes, when sending fails, or when a new refusal arrives. It is never true together
   * with `isRefused`.
   */
  hasAsked: boolean;
  /** True if the author has declined the guest's last request. */
  isRefused: boolean;
  /**
   * A failed request is reported in a toast and does not reject, so the buttons can call this
   * without handling errors. For a lease without a listing it sends nothing and only shows advice.
   */
  ask: (wish: AccessRequestKind) => Promise<void>;
}

/**
 * Indexed by the `endedBy` value of the lease. The sentences are passed to `t` as keys, so
 * changing a word here also changes what is looked up.
 */
const endTexts = {
  time: 'Срок доступа истёк · история сохранена',
  owner: 'Владелец закончил доступ · история сохранена',
  guest: 'Этот бот отключён · история сохранена',
};

function DeclinedRequest({ isRefused }: { isRefused: boolean }) {
  const { t } = useI18n();
  // Gives false when nothing was declined, which React renders as nothing, so callers can place
  // this component without a condition.
  return isRefused && <p>{t('Автор отклонил твой последний запрос.')}</p>;
}

/**
 * Only the code button is present in every case. The request button and the note about a refusal
 * need a listing, because requests are addressed to its id, and the link needs an author page. If
 * the owner ended the loan, the code button loses its primary style and the text points to a new
 * link instead.
 */
export function ExpiredNotice({
  state,
  lease,
  draft,
  hasAsked,
  isRefused,
  ask,
}: NoticeProps<'readonly'>) {
  const { t } = useI18n();
  // A lease that does not say who ended it is treated as run out. RentedBotDock holds this notice
  // back until the reason is known, so that this fallback does not show briefly while the lease is
  // loading.
  const endedBy = lease.endedBy ?? 'time';
  return (
    <div className="r19-dock r19-dock--readonly" role="status" data-r19-expired="">
      <strong>{t(endTexts[endedBy])}</strong>
      {endedBy === 'owner' && (
        <p>{t('Вернуть доступ может только владелец: попроси у него новую ссылку.')}</p>
      )}
      {lease.listingId && <DeclinedRequest isRefused={isRefused} />}
      <UnsentDraft>{draft}</UnsentDraft>
      <div className="r19-dock__actions">
        <Button
          size="sm"
          variant={endedBy === 'owner' ? 'secondary' : 'primary'}
          data-r19-renew-code=""
          onClick={() => emitPageEvent('tolva:r19', { view: 'code' })}
        >
          {t(endedBy === 'time' ? 'Ввести код продления' : 'r20c.have_code')}
        </Button>
        {lease.listingId && (
          <Button
            size="sm"
            disabled={hasAsked}
            data-r19-ask-extend=""
            onClick={() => ask('extend')}
          >
            {t('Попросить автора продлить')}
          </Button>
        )}
        {state.authorPage && (
          <a href={state.authorPage} target="_blank" rel="noreferrer" data-r19-author-page="">
            {t('Страница автора')}
          </a>
        )}
      </div>
    </div>
  );
}

/** Continues on the guest's own model, or opens the dialog that connects one. */
function OwnModelButton({
  isPrimary = false,
  ...props
}: Omit<NoticeProps<'out'>, 'state'> & { isPrimary?: boolean }) {
  const { t } = useI18n();
  const { hasOwnModel, onUseOwnModel, onConnectModel } = props;
  return (
    <Button
      size="sm"
      variant={isPrimary ? 'primary' : 'secondary'}
      onClick={() => (hasOwnModel ? onUseOwnModel() : onConnectModel())}
    >
      {t(hasOwnModel ? 'Продолжить на своей модели' : 'Подключить свою модель')}
    </Button>
  );
}

/**
 * `state` is taken out of the props so that the rest can be spread into OwnModelButton, which does
 * not accept it. Asking the owner is the primary action here, even for a guest who has an own
 * model.
 */
export function QuotaProtectedNotice({ state, ...props }: NoticeProps<'protected'>) {
  const { t } = useI18n();
  const { stopPct, retry } = state;
  // A delay of 5400 seconds arrives as 1 hour and 30 minutes and uses the longer text. Under an
  // hour only minutes are shown, at least 1, so a delay of a few seconds does not read as 0
  // minutes. Without a delay `wait` is null and its paragraph is left out.
  const wait =
    retry &&
    (retry.hours > 0
      ? t('seq85.retry_hm', { value0: retry.hours, value1: retry.mins })
      : t('seq85.retry_m', { value0: Math.max(1, retry.mins) }));
  return (
    <div
      className="r19-dock r19-dock--cap r19-dock--quota"
      role="alert"
      data-seq85-quota-protected={stopPct ?? ''}
    >
      <strong>{t('seq85.quota_title')}</strong>
      <p>
        {stopPct === undefined
          ? t('seq85.quota_body_plain')
          : t('seq85.quota_body', { value0: stopPct })}
      </p>
      {wait && <p data-seq85-quota-retry="">{t('seq85.quota_retry', { value0: wait })}</p>}
      <DeclinedRequest isRefused={props.isRefused} />
      <div className="r19-dock__actions">
        <Button
          size="sm"
          variant="primary"
          disabled={props.hasAsked}
          data-seq85-quota-ask=""
          onClick={() => props.ask('protection')}
        >
          {t('seq85.quota_ask')}
        </Button>
        <OwnModelButton {...props} />
      </div>
    </div>
  );
}

export function BudgetExhaustedNotice({ state, ...props }: NoticeProps<'out'>) {
  const { t } = useI18n();
  const { hasOwnModel, hasAsked, ask } = props;
  // The unit decides three things together: the title, the label of the request button, and the
  // kind of request that is sent.
  const isTokens = state.unit === 'tokens';
  // Built once and placed in one of two slots below. A guest with an own model sees that model
  // first, as the primary button, and the request second. Without one the request comes first and
  // is primary.
  const askButton = (
    <Button
      size="sm"
      variant={hasOwnModel ? 'secondary' : 'primary'}
      disabled={hasAsked}
      data-r19-ask-topup=""
      data-seq85-ask-tokens={isTokens ? '' : undefined}
      onClick={() => ask(isTokens ? 'tokens' : 'topup')}
    >
      {t(isTokens ? 'seq85.ask_tokens' : 'Запросить пополнение')}
    </Button>
  );
  return (
    <div
      className="r19-dock r19-dock--cap"
      role="alert"
      data-r19-fallback=""
      data-seq85-unit={state.unit}
    >
      <strong>{t(isTokens ? 'seq85.tokens_out' : 'Выделенный бюджет бота исчерпан.')}</strong>
      <p>{t('Черновик и история сохранены. Доступ к боту остаётся у вас.')}</p>
      <DeclinedRequest isRefused={props.isRefused} />
      <div className="r19-dock__actions">
        {!hasOwnModel && askButton}
        <OwnModelButton {...props} isPrimary={hasOwnModel} />
        {hasOwnModel && askButton}
      </div>
    </div>
  );
}
