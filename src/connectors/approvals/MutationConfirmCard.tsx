/*
 * Turns an intent and its remaining time into one of three layouts: pending, unsupported or final.
 * `mutationStatusView` makes that choice, and the card then decides which status line, buttons and
 * timer to show. The card keeps no decision of its own: presses go to `onApprove` and `onDeny`,
 * and the outcome comes back through the properties.
 */
import { Check, CircleAlert } from 'lucide-react';
import { cleanDisplayName } from '../../i18n/botText';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Pill } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { connectorCatalog } from '../catalog/catalog';
import type { Decision } from './createConfirmation';
import { c9ServiceName, formatCountdown, humanizeKey, type MutationIntent } from './intent';
import { MutationPayload } from './MutationPayload';
import type { MutationError } from './mutationError';
import { mutationStatusView, type StatusTone } from './statusView';
import './MutationConfirmCard.css';

/**
 * Passed through `t` when shown, so this text is also the key of its translation.
 */
export const C9_STANDARD_TIER_TEXT = 'Обычное действие · подтверждение 1 кликом';

interface MutationConfirmCardProps {
  intent: MutationIntent;
  /** Time left to confirm the action; 0 after it has expired. */
  remainingMs: number;
  /**
   * The decision that is being sent, or null. Either value disables both buttons, and the spinner
   * appears in the matching one.
   */
  busy: Decision | null;
  error: MutationError | null;
  awaitingChat?: boolean;
  onApprove: () => void;
  onDeny: () => void;
}

/**
 * Shows a request that a bot wants to send to a service, with the approval buttons or its result.
 */
export function MutationConfirmCard({
  intent,
  remainingMs,
  busy,
  error,
  awaitingChat = false,
  onApprove,
  onDeny,
}: MutationConfirmCardProps) {
  const { t } = useI18n();
  // Becomes `data-new` on the footer, which marks buttons that have just come to belong to another
  // intent.
  const isNew = useJustChanged(intent.intentId);
  // Zero already counts as expired, so the timer never offers a confirmation at 00:00.
  const isExpired = remainingMs <= 0;
  const view = mutationStatusView(intent, isExpired, awaitingChat);
  // The time limit matters only while a decision is open. With no time left, "pending_approval"
  // becomes "expired", but "approved" stays "approved".
  const status = intent.status === 'pending_approval' && isExpired ? 'expired' : intent.status;
  // Built once for two places, the final status and the footer. Their conditions exclude each
  // other, so the error appears once. An unsupported intent also has the footer, with the deny
  // button but without the approve button.
  const errorMessage = error && (
    <FormError data-c9-error={error.kind}>{t(error.message)}</FormError>
  );
  return (
    <article
      className="c9card558"
      data-c9-card=""
      data-c9-status={status}
      data-c9-intent={intent.intentId}
      aria-busy={busy ? true : undefined}
    >
      <header className="c9card558__head">
        <span className="eyebrow">{t('Подтверждение действия')}</span>
        <h3 data-c9-title="">
          <span data-c9-service="">{c9ServiceName(intent.serviceId, connectorCatalog)}</span>
          {' · '}
          <span data-c9-operation="">
            {cleanDisplayName(humanizeKey(intent.endpointId)) || t('Действие')}
          </span>
        </h3>
        {view.kind !== 'unsupported' && (
          <span data-c9-badge="">
            <Pill>{t(C9_STANDARD_TIER_TEXT)}</Pill>
          </span>
        )}
      </header>
      {view.kind === 'unsupported' && (
        <StatusLine
          tone="danger"
          title={t('Tolva не может подтвердить такое действие')}
          hint={t('Денежные операции и удаление не поддерживаются. Ничего не отправлено.')}
          data-c9-unsupported=""
        />
      )}
      {view.kind === 'final' && (
        <>
          <StatusLine
            tone={view.tone}
            title={t(view.title)}
            hint={view.hint && t(view.hint)}
            data-c9-final={status}
          />
          {errorMessage}
        </>
      )}
      {view.kind === 'pending' && intent.note && (
        <StatusLine tone="warning" title={intent.note} hint={null} />
      )}
      <MutationPayload intent={intent} />
      {view.kind !== 'final' && (
        <footer className="dialog-actions c9card558__actions" data-c9-actions="" data-new={isNew}>
          {errorMessage}
          {view.kind === 'pending' && (
            <span className="c9card558__timer" data-c9-timer="">
              {t('Подтвердить можно ещё {value0}', { value0: formatCountdown(remainingMs) })}
            </span>
          )}
          <Button disabled={busy !== null} data-c9-deny="" onClick={onDeny}>
            {busy === 'deny' && <Spinner />}
            {t('Отклонить')}
          </Button>
          {view.kind === 'pending' && (
            <Button
              variant="primary"
              disabled={busy !== null}
              data-c9-approve=""
              onClick={onApprove}
            >
              {busy === 'approve' && <Spinner />}
              {t('Подтвердить действие')}
            </Button>
          )}
        </footer>
      )}
    </article>
  );
}

interface StatusLineProps {
  tone: StatusTone;
  title: string;
  /**
   * Null leaves out the second line, as for a note from the intent.
   */
  hint: string | null;
  'data-c9-final'?: string;
  'data-c9-unsupported'?: string;
}

/**
 * The remaining properties are the `data-c9-*` markers, which go onto the element unchanged.
 */
function StatusLine({ tone, title, hint, ...attributes }: StatusLineProps) {
  // Tones other than success get the alert icon, except that "progress" shows a spinner instead of
  // any icon.
  const Icon = tone === 'success' ? Check : CircleAlert;
  return (
    <div className={`c9card558__status c9card558__status--${tone}`} role="status" {...attributes}>
      {tone === 'progress' ? <Spinner /> : <Icon aria-hidden="true" />}
      <p>
        <strong>{title}</strong>
        {hint && <span>{hint}</span>}
      </p>
    </div>
  );
}
