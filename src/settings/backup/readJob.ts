import type { RequestCore } from '../../engine/client/requestCore';
import { getBackupJob } from '../../engine/endpoints/backup';
import { EngineError } from '../../engine/errors';
import type { BackupJob } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';

/** How far an archive is. The engine forgets it after an hour, and when it starts anew. */
export async function readJob(client: RequestCore, id: string): Promise<BackupJob> {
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
