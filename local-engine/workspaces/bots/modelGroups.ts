/*
 * Reads, lists and saves groups of bots that share a model selection and its fallbacks. A group is
 * stored as one JSON record per account and id, and saving goes through the list to enforce the
 * limit.
 */
import type { ModelGroup } from '../../../src/engine/records/providerTypes';
import { ApiError } from '../../base/http/apiError';
import type { Input } from '../../base/http/input';
import type { Workspace } from '../../context';
import { readModelSelection } from '../settings/settingsInput';
import { listBots } from './bots';

const MAX_GROUPS = 200;

export function readModelGroup(input: Input): ModelGroup {
  // Without a selection, the key is left out of the group entirely.
  const selection = input.optionalRecord('modelSelection');
  return {
    id: input.text('id', { max: 100 }),
    name: input.text('name', { max: 80 }).trim(),
    botIds: input.texts('botIds'),
    ...(selection && { modelSelection: readModelSelection(selection) }),
    fallback: input.records('fallback', 5).map(readModelSelection),
  };
}

/** The groups in the order in which they were saved, without the ids of deleted bots. */
export function listModelGroups(w: Workspace): ModelGroup[] {
  // Ids are filtered on reading and the stored record stays as it is: `['a', 'b']` is returned as
  // `['a']` once bot `b` is gone.
  const known = new Set(listBots(w).map(({ id }) => id));
  return w.db
    .all<{ record: string }>(
      'SELECT record FROM modelGroups WHERE accountId = ? ORDER BY rowid',
      w.accountId,
    )
    .map(({ record }): ModelGroup => JSON.parse(record))
    .map((group) => ({ ...group, botIds: group.botIds.filter((id) => known.has(id)) }));
}

export function saveModelGroup(w: Workspace, group: ModelGroup): void {
  const groups = listModelGroups(w);
  // With 200 groups, a new id is refused, but an existing group can still be saved.
  if (groups.length >= MAX_GROUPS && !groups.some(({ id }) => id === group.id)) {
    throw new ApiError(409, 'too_many_groups', 'No more groups fit.');
  }
  // Replacing deletes the old row and inserts a new one, so a group that is saved again moves to
  // the end of the list.
  w.db.run(
    'INSERT OR REPLACE INTO modelGroups (accountId, id, record) VALUES (?, ?, ?)',
    w.accountId,
    group.id,
    JSON.stringify(group),
  );
}
