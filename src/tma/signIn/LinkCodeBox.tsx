import { formatClock } from '../../i18n/formatTime';
import { useTmaText } from '../phrases';

interface LinkCodeBoxProps {
  code: string;
  expiresAt: number | undefined;
  isExpired: boolean;
}

const expired = 'Код истёк — нажмите «Готово — переоткрыть Mini App», чтобы получить новый.';

export function LinkCodeBox({ code, expiresAt, isExpired }: LinkCodeBoxProps) {
  const say = useTmaText();
  return (
    <div
      className="tma73-code"
      data-tma73-link-code-box=""
      data-expired={isExpired ? '1' : undefined}
    >
      <span>{say('Код привязки')}</span>
      <strong data-tma73-link-code="" aria-live="polite">
        {code}
      </strong>
      {expiresAt !== undefined && (
        <span data-tma73-link-exp="">
          {isExpired ? say(expired) : `${say('Код действует до')} ${formatClock(expiresAt)}`}
        </span>
      )}
      <small>
        {say(
          'Откройте ссылку в браузере, где вы вошли в Tolva, и подтвердите привязку. Или введите код вручную.',
        )}
      </small>
    </div>
  );
}
