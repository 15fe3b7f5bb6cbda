/*
 * Pairs the refusals of sharing with an HTTP status and a sentence, and turns a code into an error
 * to throw. A caller passes just the code: the constructor looks up its row and hands status, code
 * and message to `ApiError`, and `toBody` adds the details of the single case to the response. The
 * table is the one source for all of this, since even the type of the codes comes from its keys.
 */
import { ApiError } from '../base/http/apiError';

/** The client recognises the codes. The sentences appear in the chat and in the raw response. */
export const sharingErrorTexts = {
  ERR_INVALID_CODE: [400, 'This is not an invite code.'],
  ERR_INVITE_NOT_FOUND: [404, 'This code does not exist.'],
  ERR_INVITE_EXHAUSTED: [410, 'All seats of this invitation are taken.'],
  ERR_INVITE_EXPIRED: [410, 'This invitation has expired.'],
  ERR_INVITE_REVOKED: [410, 'The owner has withdrawn this invitation.'],
  ERR_ACCESS_REMOVED: [
    410,
    'Your access to this room was removed. Ask its owner for a new invitation.',
  ],
  ERR_INVITE_PERSONAL: [410, 'This invitation is for another email address.'],
  ERR_INVITE_PAUSED: [409, 'The owner has paused this invitation.'],
  ERR_OWN_INVITE: [409, 'This is your own bot: it is already in your list.'],
  ERR_NOT_YOUR_BOT: [409, 'Only the owner of this bot can lend it.'],
  ERR_INVALID_CAP_AMOUNT: [400, 'The limit must be a number above zero.'],
  ERR_CAP_AMOUNT_REQUIRED: [400, 'A bot that answers on your subscription needs a limit.'],
  ERR_INVALID_INVITE_TOTAL_CAP: [400, 'The limit of the invitation must be a number above zero.'],
  ERR_INVALID_QUOTA_STOP_PCT: [400, 'The protection must be between 10 and 95 percent.'],
  ERR_POOL_UNAVAILABLE: [409, 'This Tolva has no shared pool. Lend a model of your own.'],
  ERR_MODEL_NOT_ALLOWED: [409, 'This model is not lent with the bot.'],
  ERR_PRICE_UNKNOWN: [
    409,
    'The price of this model is not known, so a budget in dollars would not work.',
  ],
  ERR_PROVIDER_LOCKED: [409, 'The bot stays with the provider that its owner has chosen.'],
  ERR_GRANT_NOT_FOUND: [404, 'This access does not exist.'],
  ERR_GRANT_REVOKED: [409, 'The owner has ended this access.'],
  ERR_GRANT_PAUSED: [409, 'The access to this bot is paused.'],
  ERR_LEASE_EXPIRED_READONLY: [
    409,
    'The access to this bot has ended. Your conversation is saved.',
  ],
  ERR_CAP_EXCEEDED: [409, 'The budget that came with this bot is used up.'],
  ERR_SPONSOR_QUOTA_EXCEEDED: [409, 'What the owner shares is used up for now.'],
  ERR_SPONSOR_QUOTA_PROTECTED: [
    409,
    'The owner is keeping the rest of their quota for themselves right now.',
  ],
  ERR_RATE_LIMITED: [429, 'Too many wrong codes. Try again later.'],
} as const satisfies Record<string, readonly [status: number, text: string]>;

/**
 * A new key in the table is a valid code at once, and a code without a row does not compile.
 */
export type SharingErrorCode = keyof typeof sharingErrorTexts;

/**
 * The chat reads the code from the beginning of the message, other clients read it from the field
 * `code`.
 */
export class SharingError extends ApiError {
  /**
   * `declare` narrows the type of the inherited field and creates no field here. A plain field
   * could be initialised after `super` and lose the value.
   */
  declare readonly code: SharingErrorCode;

  constructor(
    code: SharingErrorCode,
    readonly details: Record<string, number | string> = {},
    /** Replaces the standard sentence in the chat, to say who has ended or paused the access. */
    readonly chatText?: string,
  ) {
    const [status, text] = sharingErrorTexts[code];
    // `ERR_GRANT_PAUSED` gives status 409 and the message "ERR_GRANT_PAUSED: The access to this
    // bot is paused." `chatText` does not enter the message; it is only kept on the error.
    super(status, code, `${code}: ${text}`);
  }

  /**
   * The details are spread last, so a detail with the name of a base field replaces that field in
   * the response.
   */
  override toBody(): Record<string, unknown> {
    return { ...super.toBody(), ...this.details };
  }
}
