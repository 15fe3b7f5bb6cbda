import type { Workspace } from '../../context';
import { changeBot, listBots } from '../../homes/bots/bots';
import { retellTour } from '../../homes/seed/retellTour';
import type { ModelSelection } from '../../wire';
import { practiceInstance } from './practice';
import { defaultModelOf, listReady, store } from './providers';

const { instanceId: practice } = practiceInstance;

/** The model of the user's own that a bot gets which has none. */
export function findOwnModel(w: Workspace): ModelSelection | undefined {
  const [first] = listReady(w);
  return first && { instanceId: first.id, model: defaultModelOf(first) };
}

/** Gives the first model of the user's own to every bot that practises for want of one. Who practises
 * later does so by choice. */
export function leavePractice(w: Workspace): void {
  const ready = listReady(w);
  const news = ready.filter(({ wasReady }) => !wasReady);
  if (news.length === 0) return;
  const modelSelection = findOwnModel(w);
  w.db.transaction(() => {
    for (const { id } of news) store(w, id, { wasReady: true });
    if (news.length < ready.length || !modelSelection) return;
    w.db.run(
      `UPDATE threads SET record = json_remove(record, '$.modelSelection')
        WHERE accountId = ? AND record ->> '$.modelSelection.instanceId' = ?`,
      ...[w.accountId, practice],
    );
    for (const { id, settings } of listBots(w)) {
      if (settings.modelSelection.instanceId === practice) changeBot(w, id, { modelSelection });
    }
    retellTour(w);
  });
}
