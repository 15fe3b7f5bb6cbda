import { type CatalogText, normalizeCatalogTexts } from './catalogText';
import {
  asNumber,
  asRecord,
  asSentText,
  collect,
  isFilledText,
  numberOrNull,
  type RawRecord,
} from './coerce';

/** A conversation with a bot of the showcase, without an account. */
export interface DemoSession {
  id: string;
  /** With it the conversation goes to whoever signs in later. */
  claimToken: string;
  /** Null where the engine leaves it to the listing. */
  mostTurns: number | null;
  usedTurns: number;
  starters: CatalogText[];
  /** What was said before the page was loaded anew. */
  messages: { role: 'user' | 'bot'; text: string }[];
}

export const normalizeDemoSession = (raw: RawRecord): DemoSession => ({
  id: asSentText(raw.demo_session_id),
  claimToken: asSentText(raw.claim_token),
  mostTurns: numberOrNull(raw.max_turns),
  usedTurns: asNumber(raw.turns_used),
  starters: normalizeCatalogTexts(raw.starter_chips),
  messages: collect(raw.messages, (message) => {
    const { role, text } = asRecord(message);
    return isFilledText(text) ? { role: role === 'user' ? 'user' : 'bot', text } : null;
  }),
});
