import { type CatalogText, normalizeCatalogTexts } from './catalogText';
import {
  asNumber,
  asRecord,
  asSentText,
  collect,
  isNonBlankText,
  nonEmptyText,
  numberOrNull,
  type RawRecord,
} from './coerce';

/** A conversation with a showcase bot, without an account. */
export interface DemoSession {
  id: string;
  /** Moves the conversation to the account of a user who signs in later. */
  claimToken: string;
  /**
   * The maximum number of messages that the user can send. Null if the limit in the bot's
   * showcase entry applies.
   */
  mostTurns: number | null;
  usedTurns: number;
  starters: CatalogText[];
  /** The messages from before the page was reloaded. */
  messages: { role: 'user' | 'bot'; text: string }[];
  /** The request id of the last message, if the bot is still answering it. */
  runningRequestId: string | null;
}

export const normalizeDemoSession = (raw: RawRecord): DemoSession => ({
  id: asSentText(raw.demo_session_id),
  claimToken: asSentText(raw.claim_token),
  mostTurns: numberOrNull(raw.max_turns),
  usedTurns: asNumber(raw.turns_used),
  starters: normalizeCatalogTexts(raw.starter_chips),
  messages: collect(raw.messages, (message) => {
    const { role, text } = asRecord(message);
    return isNonBlankText(text) ? { role: role === 'user' ? 'user' : 'bot', text } : null;
  }),
  runningRequestId: nonEmptyText(raw.running_request_id),
});
