import { useTmaText } from '../useTmaText';
import type { TelegramAccount } from './useTelegramLink';
import './LinkedAccount.css';

/**
 * Names the Telegram account. A stranger can choose a first name such as "@ann", so only usernames
 * stand without quotation marks.
 */
export function LinkedAccount({ account }: { account: TelegramAccount }) {
  const getText = useTmaText();
  const { username, firstName } = account;
  const [before, after] = username
    ? ['@', '']
    : getText('«{name}» (без имени пользователя)').split('{name}');
  return (
    <p className="tma73-linkc__account">
      {getText('Аккаунт Telegram')}:{' '}
      <strong>
        {before}
        <bdi>{username || firstName}</bdi>
        {after}
      </strong>
    </p>
  );
}
