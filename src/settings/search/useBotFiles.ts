/*
 * Gives the search the files of the selected bot. The effect loads the library, turns it into one
 * flat list and puts it into the shared index in settingsIndex, from which the hook reads its
 * return value. The state kept here only triggers the render that picks up the filled index.
 */
import { useEffect, useState } from 'react';
import { getLibrary } from '../../engine/endpoints/library';
import type { LibraryListing } from '../../engine/records/workspaceTypes';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import type { SearchEntry } from './searchEntries';
import { type BotFile, botFilesIndex, setBotFilesIndex } from './settingsIndex';

/**
 * Chat files come before folder files. An empty name falls back to the last path segment, so
 * "a/b.txt" gives "b.txt", while "a/" ends in an empty segment and gives the whole path.
 */
const toBotFiles = ({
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

/** Loads the files of the selected bot for the search. */
export function useBotFiles(engine: EngineState): SearchEntry[] {
  const botId = useStore(engine, (state) => state.selection?.botId);
  const [, setLoaded] = useState<BotFile[]>();
  useEffect(() => {
    if (!botId) return;
    // Set to false on cleanup, so a slow answer for the previous bot cannot overwrite the index of
    // the current one.
    let isCurrent = true;
    getLibrary(engine.api, botId).then(
      (library) => {
        if (!isCurrent) return;
        const files = toBotFiles(library);
        setBotFilesIndex(botId, files);
        setLoaded(files);
      },
      // An error is ignored, because the search still finds everything except the files.
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [engine, botId]);
  // Empty until the index holds this bot's files, so another bot's files are not shown meanwhile.
  return botFilesIndex(botId);
}
