import type { RequestCore } from '../../engine/client/requestCore';
import { getBackupJob } from '../../engine/endpoints/backup';
import { EngineError } from '../../engine/errors';
import type { BackupJob } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';

/** Returns the state of a backup. The engine deletes backups after an hour and when it restarts. */
export async function loadBackupJob(client: RequestCore, id: string): Promise<BackupJob> {
  try {
    return await getBackupJob(client, id);
  } catch (failure) {
    if (!(failure instanceof EngineError) || failure.status !== 404) throw failure;
    return {
      state: 'failed',
      error: translate('этого архива больше нет, экспортируйте снова'),
    };
  }
}
