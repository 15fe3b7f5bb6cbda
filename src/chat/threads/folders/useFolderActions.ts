import { useState } from 'react';
import type { ApiFailure, ApiResult } from '../../../engine/callApi';
import { offlineAsFailure } from '../../../engine/endpoints/callFeatureApi';
import {
  createBotFolder,
  moveThreadToFolder,
  renameBotFolder,
} from '../../../engine/endpoints/folders';
import { failureText } from '../../../engine/errorTexts';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';

interface StatusMessage {
  tone: 'success' | 'danger';
  text: string;
}

/**
 * Returns the reason for a failed request. Some errors contain only a code, for example if the
 * disk is full.
 */
const getFailureReason = (failure: ApiFailure): string =>
  failure.status > 0 && failure.body.code && typeof failure.body.error !== 'string'
    ? failureText(failure)
    : failure.error;

/**
 * Creates and renames folders and moves threads. The lists update after the bots have been
 * reloaded.
 */
export function useFolderActions(engine: EngineState, botId: string) {
  const [isSaving, setIsSaving] = useState(false);
  const [told, setTold] = useState<StatusMessage | null>(null);

  async function run(call: Promise<ApiResult<unknown>>, success: string): Promise<boolean> {
    setIsSaving(true);
    setTold(null);
    const result = await offlineAsFailure(call);
    setIsSaving(false);
    if (!result.ok) {
      const value0 = getFailureReason(result).slice(0, 160);
      setTold({ tone: 'danger', text: translate('Не получилось: {value0}', { value0 }) });
      return false;
    }
    setTold({ tone: 'success', text: success });
    // The change is saved. If the reload fails, the next event updates the lists.
    engine.refreshBots().catch(() => {});
    return true;
  }

  return {
    isSaving,
    told,
    create: (name: string) =>
      run(createBotFolder(engine.api, botId, name), translate('Папка создана')),
    rename: (folderId: string, name: string) =>
      run(renameBotFolder(engine.api, botId, folderId, name), translate('Папка переименована')),
    move: (threadId: string, folderId: string | null) =>
      run(
        moveThreadToFolder(engine.api, botId, threadId, folderId),
        folderId ? translate('Диалог перемещён в папку') : translate('Диалог убран из папки'),
      ),
  };
}

export type FolderActions = ReturnType<typeof useFolderActions>;
