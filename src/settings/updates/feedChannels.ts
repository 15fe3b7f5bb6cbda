import { parseRecord } from '../../engine/records/coerce';
import { storedValue } from '../../engine/storedValue';

/** The news channels that the user has enabled. Security news cannot be turned off. */
export interface FeedChannels {
  security: true;
  product: boolean;
  partner: boolean;
}

export const feedChannels = storedValue<FeedChannels>({
  key: 'tolva-473-feed-channels-v1',
  initial: { security: true, product: true, partner: true },
  read(text) {
    const { product, partner } = parseRecord(text);
    return { security: true, product: product !== false, partner: partner !== false };
  },
  write: JSON.stringify,
});
