/*
 * Shows one upgrade package and takes its user from a button through a mail form to the outcome of
 * the request. The parent owns the address and decides which form is open, while the card keeps
 * its own outcome, busy and failure state. A submission runs through the waitlist functions, and
 * its result or error is turned into an outcome that selects what is rendered next.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import type { UpgradePackage } from './catalogue';
import {
  clearUpgradeSource,
  isMailAddress,
  OUTCOME_TEXTS,
  requestUpgradeWaitlist,
  storedUpgradeSource,
  type WaitlistOutcome,
  waitlistErrorOutcome,
  waitlistOutcome,
} from './waitlist';

interface UpgradeCardProps {
  offer: UpgradePackage;
  /**
   * The typed mail address. All packages use the same one, so that the user enters it only once.
   */
  email: string;
  onEmail: (email: string) => void;
  /**
   * The parent holds this, so opening one card can close the form of another.
   */
  isOpen: boolean;
  onOpen: () => void;
  /**
   * When false, the card shows its texts without a button, form or outcome.
   */
  takesRequests: boolean;
}

/** A package with a form to join its waitlist. */
export function UpgradeCard({
  offer: { id, title, body, badge, action },
  email,
  onEmail,
  isOpen,
  onOpen,
  takesRequests,
}: UpgradeCardProps) {
  const { t, language } = useI18n();
  // Null means there is nothing to report yet, or that the last attempt failed for an unknown
  // reason. In both cases the button or form is shown.
  const [outcome, setOutcome] = useState<WaitlistOutcome | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  // The ref goes to the list item, whose tabIndex of -1 lets code focus it without adding a stop
  // to the Tab order.
  const card = useFocusAfterBusy<HTMLLIElement>(isBusy);

  const submit = async () => {
    // This also clears the failure of an earlier attempt when the address is now valid.
    setHasFailed(!isMailAddress(email));
    if (!isMailAddress(email)) return;
    setIsBusy(true);
    try {
      const result = await requestUpgradeWaitlist(email, id, storedUpgradeSource());
      // The source is cleared only after the request succeeds. A retry after a 429 therefore still
      // reports the same source.
      clearUpgradeSource();
      setOutcome(waitlistOutcome(result));
    } catch (failure) {
      // A rate limit is a known outcome and gets its own text. For other errors this is null,
      // which brings the form back with an error under the field.
      const knownOutcome = waitlistErrorOutcome(failure);
      setOutcome(knownOutcome);
      setHasFailed(knownOutcome === null);
    } finally {
      setIsBusy(false);
    }
  };
  // The text is chosen from the address as it is now. A failed request with a valid address shows
  // the sending error; if the user then breaks the address, the text changes to the address error.
  const error = isMailAddress(email)
    ? t('Не удалось отправить заявку. Попробуйте позже.')
    : t('Проверьте адрес почты.');

  const renderAction = () => {
    if (outcome === 'sent' || outcome === 'saved') {
      return (
        <p
          className="upgrades566__done"
          role="status"
          data-upgrade-done566=""
          data-upgrade-outcome601={outcome}
        >
          <Check size={16} aria-hidden="true" /> {t(OUTCOME_TEXTS[outcome])}
        </p>
      );
    }
    // The outcomes left here are not_sent and rate_limited, and both offer a retry. The retry
    // sends the shared address again, which may have been edited in another card since.
    if (outcome) {
      return (
        <div className="upgrades566__warning" role="status" data-upgrade-warn601={outcome}>
          <p>{t(OUTCOME_TEXTS[outcome])}</p>
          <Button size="sm" disabled={isBusy} data-upgrade-retry601="" onClick={submit}>
            {isBusy && <Spinner />}
            {t('Повторить')}
          </Button>
        </div>
      );
    }
    if (isOpen) {
      return (
        <form
          noValidate
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and reload the page.
            event.preventDefault();
            void submit();
          }}
        >
          <TextField
            type="email"
            required
            autoFocus
            autoComplete="email"
            placeholder="name@example.com"
            label={t('Почта для ответа')}
            value={email}
            onChange={({ target }) => onEmail(target.value)}
            error={hasFailed && !isBusy ? error : undefined}
            data-upgrade-email566=""
          />
          <Button type="submit" variant="primary" disabled={isBusy} data-upgrade-submit566="">
            {isBusy && <Spinner />}
            {t('Отправить заявку')}
          </Button>
        </form>
      );
    }
    return (
      <Button
        variant={action === 'invite' ? 'secondary' : 'primary'}
        data-upgrade-request566={id}
        onClick={onOpen}
      >
        {t('Оставить заявку')}
      </Button>
    );
  };

  return (
    <li ref={card} tabIndex={-1} data-upgrade566={id}>
      <h4>
        {title[language]} {badge && <Pill>{badge[language]}</Pill>}
      </h4>
      <p>{body[language]}</p>
      {takesRequests && renderAction()}
    </li>
  );
}
