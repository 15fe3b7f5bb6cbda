import { jsonInit } from '../callApi';
import type { BlobDownload, RequestCore } from '../client/core';
import { asList, asRecord, isNumber, nonEmptyText, parseTime } from '../records/coerce';
import { normalizeBackupJob } from '../records/workspaceTeam';
import type { BackupJob } from '../records/workspaceTypes';

/** The engine replaces a workspace only with this word; it is the same in every language. */
const restoreConfirmation = 'RESTORE';

const jobPath = (jobId: string) => `/api/workspace-backup/export-jobs/${encodeURIComponent(jobId)}`;

export const startBackup = (
  client: RequestCore,
  jobId: string,
  password: string,
): Promise<BackupJob> =>
  client.request(jobPath(jobId), jsonInit('POST', { password }), normalizeBackupJob);

export const getBackupJob = (client: RequestCore, jobId: string): Promise<BackupJob> =>
  client.request(jobPath(jobId), {}, normalizeBackupJob);

export const downloadBackup = (client: RequestCore, archiveId: string): Promise<BlobDownload> =>
  client.requestBlob(`/api/workspace-backup/download/${encodeURIComponent(archiveId)}`);

export const uploadBackup = (client: RequestCore, archive: Blob): Promise<{ id: string | null }> =>
  client.request(
    '/api/workspace-backup/upload',
    {
      method: 'POST',
      body: archive,
      headers: { 'content-type': 'application/octet-stream' },
    },
    (answer) => ({ id: nonEmptyText(asRecord(answer).id) }),
    120_000,
  );

/** The engine unpacks the whole archive before it answers, and a workspace may be large. */
const RESTORE_TIMEOUT = 600_000;

/** A program that the backup would start on the engine's computer. */
export interface BackupProgram {
  name: string;
  command: string;
}

/** What a workspace holds. Null is what the engine does not say. */
export interface BackupContents {
  /** When something was last said. */
  newestAt: number | null;
  bots: number | null;
  botNames: string[];
  threads: number | null;
  messages: number | null;
  files: number | null;
  /** Project rooms that belong to the person. */
  rooms: number | null;
}

export interface BackupPreview extends BackupContents {
  /** Null in older backups, which do not say it. */
  savedAt: number | null;
  /** They come back switched off. */
  programs: BackupProgram[];
  /** What the backup would take the place of. */
  here: BackupContents;
}

function readContents(value: unknown): BackupContents {
  const { newestAt, botNames, bots, threads, messages, files, rooms } = asRecord(value);
  const count = (figure: unknown) => (isNumber(figure) ? figure : null);
  return {
    newestAt: parseTime(newestAt),
    bots: count(bots),
    botNames: asList(botNames).flatMap((name) => nonEmptyText(name) ?? []),
    threads: count(threads),
    messages: count(messages),
    files: count(files),
    rooms: count(rooms),
  };
}

const readPrograms = (programs: unknown): BackupProgram[] =>
  asList(programs).map((value) => {
    const { name, command } = asRecord(value);
    return { name: nonEmptyText(name) ?? '', command: nonEmptyText(command) ?? '' };
  });

/** Checks the archive and says what is in it. */
export const previewBackup = (
  client: RequestCore,
  uploadId: string,
  password: string,
): Promise<BackupPreview> =>
  client.request(
    '/api/workspace-backup/preview',
    jsonInit('POST', { id: uploadId, password }),
    (answer) => {
      const { savedAt, programs, here } = asRecord(answer);
      return {
        ...readContents(answer),
        savedAt: parseTime(savedAt),
        programs: readPrograms(programs),
        here: readContents(here),
      };
    },
    RESTORE_TIMEOUT,
  );

/** Replaces the whole workspace. */
export const restoreBackup = (client: RequestCore, uploadId: string): Promise<unknown> =>
  client.request(
    '/api/workspace-backup/restore',
    jsonInit('POST', { id: uploadId, confirmation: restoreConfirmation }),
    undefined,
    RESTORE_TIMEOUT,
  );
