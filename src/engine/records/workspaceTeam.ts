/*
 * Normalizes the state of a backup job, the team map and the list of published apps. The functions
 * treat incomplete data differently: a job gets a default state, team map entries get a made-up id
 * and label, and an app without an id or a usable URL is left out.
 */
import { translate } from '../../i18n/translate';
import { asList, asRecord, collect, httpUrlOrNull, nonEmptyText, oneOf } from './coerce';
import { optionalId, optionalLabel, optionalNumber } from './workspaceFields';
import type { BackupJob, PublishedApp, TeamMap, TeamMapEntry } from './workspaceTypes';

export function normalizeBackupJob(response: unknown): BackupJob {
  const body = asRecord(response);
  // A missing or unknown state counts as `running`, so only an explicit `ready` or `failed` ends
  // the job for the caller.
  return {
    state: oneOf(body.state, ['ready', 'failed']) ?? 'running',
    id: optionalId(body.id),
    filename: optionalId(body.filename),
    expiresInMs: optionalNumber(body.expiresInMs),
    error: optionalLabel(body.error),
  };
}

export function normalizeTeamMap(response: unknown): TeamMap {
  const body = asRecord(response);
  // Uses `map` and not `collect`, so no entry is dropped and `position` is the index in the raw
  // list.
  const entriesOf = (list: keyof TeamMap, defaultLabel: string): TeamMapEntry[] =>
    asList(body[list]).map((value, position) => {
      const entry = asRecord(value);
      // The third queued entry without an id becomes `queued:2`. The prefix keeps such ids apart
      // between the lists, but they change when entries move.
      return {
        id: nonEmptyText(entry.id) ?? `${list}:${position}`,
        label:
          optionalLabel(entry.label) ??
          optionalLabel(entry.title) ??
          optionalLabel(entry.name) ??
          defaultLabel,
        from: optionalLabel(entry.from),
        to: optionalLabel(entry.to),
        botId: optionalId(entry.botId),
        threadId: optionalId(entry.threadId),
        at: optionalNumber(entry.at),
      };
    });
  return {
    collaborations: entriesOf('collaborations', translate('Связь')),
    queued: entriesOf('queued', translate('В очереди')),
    running: entriesOf('running', translate('В работе')),
  };
}

export const normalizePublishedApps = (response: unknown): PublishedApp[] =>
  collect(asRecord(response).apps, (value) => {
    const entry = asRecord(value);
    const id = nonEmptyText(entry.id);
    const url = httpUrlOrNull(entry.url);
    if (id === null || url === null) return null;
    return {
      id,
      url,
      name:
        optionalLabel(entry.name) ??
        optionalLabel(entry.title) ??
        translate('Опубликованное приложение'),
      botId: optionalId(entry.botId),
      updatedAt: optionalNumber(entry.updatedAt),
    };
  });
