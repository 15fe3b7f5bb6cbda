import { useEffect } from 'react';
import { createDrafts } from '../../engine/drafts';
import { hasFields, parseRecord, type RawRecord } from '../../engine/records/coerce';
import { useDraft } from '../../shell/kit/useDraft';

const cardDrafts = createDrafts<RawRecord>({
  getKey: (id) => `tolva.card-draft.${id}`,
  empty: {},
  parse: parseRecord,
  stringify: (fields) => (hasFields(fields) ? JSON.stringify(fields) : ''),
});

/**
 * What the user has entered on a card, by field. It is kept until the card is settled. Never use it
 * for a secret, because it is stored on the device.
 */
export function useCardDraft(id: string) {
  return {
    fields: useDraft(cardDrafts, id),
    change: (fields: RawRecord) => cardDrafts.set(id, { ...cardDrafts.get(id), ...fields }),
  };
}

/** Removes the draft of a card that needs no answer any more, also if it was answered elsewhere. */
export function useDraftRemoval(id: string, isSettled: boolean): void {
  useEffect(() => {
    if (isSettled && hasFields(cardDrafts.get(id))) cardDrafts.set(id, {});
  }, [id, isSettled]);
}
