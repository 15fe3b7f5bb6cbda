import { jsonInit } from '../callApi';
import type { BlobDownload, RequestCore } from '../client/core';
import { asList, asRecord, nonEmptyText } from '../records/coerce';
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

const readPrograms = (answer: unknown): BackupProgram[] =>
  asList(asRecord(answer).programs).map((value) => {
    const { name, command } = asRecord(value);
    return { name: nonEmptyText(name) ?? '', command: nonEmptyText(command) ?? '' };
  });

/** Checks the archive and gives the programs in it, which come back switched off. */
export const previewBackup = (
  client: RequestCore,
  uploadId: string,
  password: string,
): Promise<BackupProgram[]> =>
  client.request(
    '/api/workspace-backup/preview',
    jsonInit('POST', { id: uploadId, password }),
    readPrograms,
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
