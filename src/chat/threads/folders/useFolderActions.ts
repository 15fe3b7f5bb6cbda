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

interface Told {
  tone: 'success' | 'danger';
  text: string;
}

/** A refusal may name its reason by a code alone, such as that there is no room for more. */
const reasonOf = (failure: ApiFailure): string =>
  failure.status > 0 && failure.body.code && typeof failure.body.error !== 'string'
    ? failureText(failure)
    : failure.error;

/** Changes a bot's folders on the engine; the lists follow the bots that are read anew. */
export function useFolderActions(engine: EngineState, botId: string) {
  const [isSaving, setIsSaving] = useState(false);
  const [told, setTold] = useState<Told | null>(null);

  async function run(call: Promise<ApiResult<unknown>>, success: string): Promise<boolean> {
    setIsSaving(true);
    setTold(null);
    const result = await offlineAsFailure(call);
    setIsSaving(false);
    if (!result.ok) {
      const value0 = reasonOf(result).slice(0, 160);
      setTold({ tone: 'danger', text: translate('Не получилось: {value0}', { value0 }) });
      return false;
    }
    setTold({ tone: 'success', text: success });
    // The change is stored; a list that cannot be read now comes with the next event.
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
