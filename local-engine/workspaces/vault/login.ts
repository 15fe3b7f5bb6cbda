import type { Input } from '../../base/http/input';

export const SECRET_VALUE = { max: 20_000, mayBeBlank: true };

/** The encrypted part of a login. */
export interface LoginSecret {
  username: string;
  password: string;
  totp?: string;
}

/** Reads a login. Fields that are missing keep their stored value. */
export const readLogin = (input: Input, stored?: LoginSecret): LoginSecret => ({
  username: (input.optionalText('username') ?? stored?.username ?? input.text('username')).trim(),
  password:
    input.optionalText('password', SECRET_VALUE) ??
    stored?.password ??
    input.text('password', SECRET_VALUE),
  totp: input.optionalText('totp') ?? stored?.totp,
});

/** Checks what is stored about an entry of the vault, without its encrypted value. */
export function checkSecret(secret: Input): void {
  if (!secret.has('bots')) secret.correct('bots', 'must name the bots', []);
  if (secret.fields.bots !== 'all') secret.texts('bots');
  secret.optionalText('site');
  secret.optionalFlag('exactHost');
  secret.optionalTime('lastUsedAt');
}
