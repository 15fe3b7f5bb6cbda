/*
 * Offers a button while the room counts missed messages, and shows the summary in its place once
 * the request has succeeded. The summary is kept in local state, so it stays visible until the
 * user closes it, whatever happens to the counts of the room.
 */
import { useState } from 'react';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';

/** Summarizes the messages that the user has missed. */
export function CatchUp({ room }: { room: Room }) {
  const { t } = useI18n();
  const [result, setResult] = useState<{ summary: string | null; lines: string[] } | null>(null);
  const { isBusy, run } = useRoomAction();
  const loadSummary = () =>
    run(async () => {
      setResult(await RoomsApi.catchUp(room.id));
      // Comes after the awaited request, so a failed one leaves the counts, and with them the
      // button, as they were.
      patchRoom(room.id, () => ({ missedCount: 0, unreadCount: 0 }));
    });
  // Has to precede the check of `missedCount`, which is already 0 when the summary is shown.
  if (result) {
    return (
      <section className="r20a-card r20a-card--list" data-r20a-catchup="">
        <strong>{t('r20a.catch_up_title')}</strong>
        {result.summary && <p>{result.summary}</p>}
        {result.lines.length > 0 && (
          <ul>
            {result.lines.map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
        )}
        <Button size="sm" onClick={() => setResult(null)}>
          {t('r20a.close')}
        </Button>
      </section>
    );
  }
  if (room.missedCount === 0) return null;
  return (
    <Button size="sm" disabled={isBusy} data-r20a-catch-up="" onClick={loadSummary}>
      {t('r20a.catch_up', { n: room.missedCount })}
    </Button>
  );
}
