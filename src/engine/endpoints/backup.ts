import { jsonInit } from '../callApi';
import type { BlobDownload, RequestCore } from '../client/core';
import { asRecord, nonEmptyText } from '../records/coerce';
import {
  normalizeBackupJob,
  normalizePublishedApps,
  normalizeTeamMap,
} from '../records/workspaceTeam';
import type { BackupJob, PublishedApp, TeamMap } from '../records/workspaceTypes';

/** The engine replaces a workspace only with this word; it is the same in every language. */
const restoreConfirmation = 'RESTORE';

const jobPath = (jobId: string) => `/api/workspace-backup/export-jobs/${encodeURIComponent(jobId)}`;

export const backupEndpoints = {
  startBackup: (core: RequestCore, jobId: string, password: string): Promise<BackupJob> =>
    core.request(jobPath(jobId), jsonInit('POST', { password }), normalizeBackupJob),

  getBackupJob: (core: RequestCore, jobId: string): Promise<BackupJob> =>
    core.request(jobPath(jobId), {}, normalizeBackupJob),

  downloadBackup: (core: RequestCore, archiveId: string): Promise<BlobDownload> =>
    core.requestBlob(`/api/workspace-backup/download/${encodeURIComponent(archiveId)}`),

  uploadBackup: (core: RequestCore, archive: Blob): Promise<{ id: string | null }> =>
    core.request(
      '/api/workspace-backup/upload',
      {
        method: 'POST',
        body: archive,
        headers: { 'content-type': 'application/octet-stream' },
      },
      (answer) => ({ id: nonEmptyText(asRecord(answer).id) }),
      120_000,
    ),

  previewBackup: (core: RequestCore, uploadId: string, password: string): Promise<unknown> =>
    core.request('/api/workspace-backup/preview', jsonInit('POST', { id: uploadId, password })),

  /** Replaces the whole workspace. */
  restoreBackup: (core: RequestCore, uploadId: string): Promise<unknown> =>
    core.request(
      '/api/workspace-backup/restore',
      jsonInit('POST', { id: uploadId, confirmation: restoreConfirmation }),
    ),

  exportTeamBackup: (core: RequestCore): Promise<Record<string, unknown>> =>
    core.request(
      '/api/teams/export',
      jsonInit('POST', { format: 'backup', name: 'Tolva Team' }),
      asRecord,
    ),

  getTeamMap: (core: RequestCore): Promise<TeamMap> =>
    core.request('/api/team-map', {}, normalizeTeamMap),

  getPublishedApps: (core: RequestCore): Promise<PublishedApp[]> =>
    core.request('/api/published-apps', {}, normalizePublishedApps),
};
