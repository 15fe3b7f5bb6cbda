import { useEffect, useState } from 'react';
import { getLibrary } from '../../engine/endpoints/library';
import type { LibraryListing } from '../../engine/records/workspaceTypes';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import type { SearchEntry } from './entries';
import { type BotFile, botFilesIndex, setBotFilesIndex } from './settingsIndex';

const nameFiles = ({
  files,
  folderFiles,
}: Pick<LibraryListing, 'files' | 'folderFiles'>): BotFile[] =>
  [...files, ...folderFiles].map(({ id, name, path = '', messageId, threadId }) => ({
    id,
    name: name || path.split('/').at(-1) || path,
    path,
    messageId,
    threadId,
  }));

/** The files of the selected bot, as soon as the engine has told them. */
export function useBotFiles(engine: EngineState): SearchEntry[] {
  const botId = useStore(engine, (state) => state.selection?.botId);
  const [, setLoaded] = useState<BotFile[]>();
  useEffect(() => {
    if (!botId) return;
    let isWanted = true;
    getLibrary(engine.api, botId).then(
      (library) => {
        if (!isWanted) return;
        const files = nameFiles(library);
        setBotFilesIndex(botId, files);
        setLoaded(files);
      },
      // Without them the search finds everything else.
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [engine, botId]);
  return botFilesIndex(botId);
}
