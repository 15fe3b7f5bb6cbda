/*
 * Renders the form for typing an invite code or pasting a link. It keeps no state of its own: the
 * text, flags and error come from redeem, typing goes back through changeInput, and both a submit
 * and the retry in the error notice call loadInvitation.
 */
import { KeyRound } from 'lucide-react';
import { useId } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { RedeemError } from './RedeemError';
import type { Redeem } from './useRedeem';

export function EnterCode({ redeem, onClose }: { redeem: Redeem; onClose: () => void }) {
  const { t } = useI18n();
  const id = useId();
  const { input, isBusy, isCooling, error, loadInvitation } = redeem;
  // Marks the field only for errors whose action is 'highlight'. Other errors appear just in the
  // notice below it, and without an error this is false.
  const isInvalid = error?.action === 'highlight';
  return (
    <form
      className="redeem__form"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page, which would
        // discard the dialog.
        event.preventDefault();
        // Passes no argument, unlike the sheet, which passes the code it was opened with.
        void loadInvitation();
      }}
    >
      <p>{t('Введите код от автора бота или вставьте ссылку-приглашение.')}</p>
      <label className="visually-hidden" htmlFor={id}>
        {t('Код или ссылка')}
      </label>
      <div className={isInvalid ? 'redeem__field is-invalid' : 'redeem__field'}>
        <KeyRound aria-hidden="true" />
        <input
          id={id}
          className="text-input"
          value={input}
          placeholder={t('TLV-XXXX-XX или ссылка')}
          autoCapitalize="characters"
          autoComplete="off"
          spellCheck={false}
          readOnly={isBusy}
          aria-invalid={isInvalid || undefined}
          data-r19-code-input=""
          data-r18-autofocus=""
          onChange={(event) => redeem.changeInput(event.target.value)}
        />
      </div>
      <RedeemError redeem={redeem} onRetry={loadInvitation} onClose={onClose} />
      <Button
        type="submit"
        variant="primary"
        data-r19-code-continue=""
        disabled={isBusy || isCooling || !input.trim()}
      >
        {t(isBusy ? 'Проверяем…' : 'Продолжить')}
      </Button>
    </form>
  );
}
