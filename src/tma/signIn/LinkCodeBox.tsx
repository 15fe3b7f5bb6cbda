import { formatClock } from '../../i18n/formatTime';
import { useTmaText } from '../useTmaText';

interface LinkCodeBoxProps {
  code: string;
  expiresAt: number | undefined;
  isExpired: boolean;
}

const expiredText = 'Код истёк — нажмите «Готово — переоткрыть Mini App», чтобы получить новый.';

export function LinkCodeBox({ code, expiresAt, isExpired }: LinkCodeBoxProps) {
  const getText = useTmaText();
  return (
    <div
      className="tma73-code"
      data-tma73-link-code-box=""
      data-expired={isExpired ? '1' : undefined}
    >
      <span>{getText('Код привязки')}</span>
      <strong data-tma73-link-code="" aria-live="polite">
        {code}
      </strong>
      {expiresAt !== undefined && (
        <span data-tma73-link-exp="">
          {isExpired
            ? getText(expiredText)
            : `${getText('Код действует до')} ${formatClock(expiresAt)}`}
        </span>
      )}
      <small>
        {getText(
          'Откройте ссылку в браузере, где вы вошли в Tolva, и подтвердите привязку. Или введите код вручную.',
        )}
      </small>
    </div>
  );
}
