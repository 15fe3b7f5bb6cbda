import { jsonInit } from '../callApi';
import type { BlobDownload, RequestCore } from '../client/requestCore';
import { asList, asRecord, isNumber, nonEmptyText, parseTime } from '../records/coerce';
import { normalizeBackupJob } from '../records/workspaceTeam';
import type { BackupJob } from '../records/workspaceTypes';

/** The engine requires this word before it replaces a workspace. It is not translated. */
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
    (response) => ({ id: nonEmptyText(asRecord(response).id) }),
    120_000,
  );

/** In ms. The engine unpacks the whole archive before it responds, and a workspace may be large. */
const RESTORE_TIMEOUT = 600_000;

/** Something that leads to the engine's computer or its network. */
export interface LocalAccess {
  name: string;
  /** The command of a program, or an address. */
  target: string;
}

/** Entries of one kind with values that are not possible. The restore corrects them. */
export interface BackupCorrection {
  /** The engine's name for the kind, such as `messages`. */
  table: string;
  count: number;
  /** Empty if entries of this kind have no names. */
  names: string[];
}

/** Contents of a workspace. Null means that the engine did not send the value. */
export interface BackupContents {
  /** Time of the newest message. */
  newestAt: number | null;
  bots: number | null;
  botNames: string[];
  threads: number | null;
  messages: number | null;
  files: number | null;
  /** Project rooms that the user owns. */
  rooms: number | null;
}

export interface BackupPreview extends BackupContents {
  /** Null in older backups, which do not contain it. */
  savedAt: number | null;
  /** The MCP servers that are disabled after the restore. */
  mcpServers: LocalAccess[];
  /** These have to be tested again after the restore. */
  sshServers: LocalAccess[];
  /** What the bots' browser may no longer use after the restore. The proxy may be empty. */
  browser: { localNetwork: boolean; proxy: string };
  corrections: BackupCorrection[];
  /** Contents of the current workspace, which the backup would replace. */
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

const readAccess = (list: unknown): LocalAccess[] =>
  asList(list).map((value) => {
    const { name, command, address } = asRecord(value);
    return { name: nonEmptyText(name) ?? '', target: nonEmptyText(command ?? address) ?? '' };
  });

const readCorrections = (corrections: unknown): BackupCorrection[] =>
  asList(corrections).map((value) => {
    const { table, count, names } = asRecord(value);
    return {
      table: nonEmptyText(table) ?? '',
      count: isNumber(count) ? count : 0,
      names: asList(names).flatMap((name) => nonEmptyText(name) ?? []),
    };
  });

/** Checks the archive and returns its contents. Nothing is restored yet. */
export const previewBackup = (
  client: RequestCore,
  uploadId: string,
  password: string,
): Promise<BackupPreview> =>
  client.request(
    '/api/workspace-backup/preview',
    jsonInit('POST', { id: uploadId, password }),
    (response) => {
      const { savedAt, programs, localServers, sshServers, browser, corrections, here } =
        asRecord(response);
      const { localNetwork, proxy } = asRecord(browser);
      return {
        ...readContents(response),
        savedAt: parseTime(savedAt),
        mcpServers: [...readAccess(programs), ...readAccess(localServers)],
        sshServers: readAccess(sshServers),
        browser: { localNetwork: localNetwork === true, proxy: nonEmptyText(proxy) ?? '' },
        corrections: readCorrections(corrections),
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
