/*
 * Loads a bot's library and splits it into files sent in chats and one folder tree per thread. The
 * effect runs again for another bot or a higher `refreshCount`, and each answer is stored with the
 * id of its bot. Both lists are derived from that stored answer, so they change together.
 */
import { useEffect, useMemo, useState } from 'react';
import { getLibrary } from '../../engine/endpoints/library';
import { engineErrorText } from '../../engine/errorTexts';
import type { Bot } from '../../engine/records/types';
import type { LibraryItem, LibraryListing } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { buildFileTree, commonFolderPrefix, type FileTreeNode } from './fileTree';

export interface ThreadFolder {
  threadId: string;
  title: string;
  tree: FileTreeNode[];
  count: number;
}

/**
 * Falls back step by step: the title of the thread's task, then a general name for the main chat
 * or for another dialogue. An empty title counts as missing.
 */
function getThreadTitle(bot: Bot, threadId: string): string {
  const title = bot.tasks.find((task) => task.threadId === threadId)?.title;
  if (title) return title;
  return threadId === getMainThreadId(bot) ? translate('Основной чат') : translate('Диалог');
}

function groupByThread(bot: Bot, files: LibraryItem[]): ThreadFolder[] {
  const byThread = new Map<string, LibraryItem[]>();
  for (const file of files) {
    // Files without a thread are gathered under the empty id instead of being lost. Folders keep
    // the order in which their threads first appear.
    const { threadId = '' } = file;
    byThread.set(threadId, [...(byThread.get(threadId) ?? []), file]);
  }
  return [...byThread].map(([threadId, threadFiles]) => {
    // Each thread gets its own root. Files `/w/a/x` and `/w/y` give `/w`, so the tree starts with
    // the folder `a` and the file `y`.
    const root = commonFolderPrefix(threadFiles.map(({ path = '' }) => path));
    const tree = buildFileTree(threadFiles, root);
    return { threadId, title: getThreadTitle(bot, threadId), tree, count: threadFiles.length };
  });
}

/** Loads the files that a bot has sent to the user, and those in its working folders. */
export function useBotFiles(bot: Bot | null) {
  const { engine } = useWorkspace();
  const [loaded, setLoaded] = useState<{ botId: string; library: LibraryListing } | null>(null);
  const [isLoading, setIsLoading] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [refreshCount, setRefreshCount] = useState(0);
  const botId = bot?.id;
  // On a change of bot the old answer is still in the state. Comparing ids hides it from the very
  // first render, before the effect has run.
  const library = loaded?.botId === botId ? loaded?.library : undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: `refreshCount` loads again
  useEffect(() => {
    if (!botId) return;
    // Belongs to this run of the effect alone. The cleanup clears it, so a slow answer for an
    // earlier bot or refresh can change neither the list, the error nor the loading state.
    let isCurrent = true;
    setIsLoading(true);
    setError(null);
    getLibrary(engine.api, botId)
      .then(
        (response) => isCurrent && setLoaded({ botId, library: response }),
        (failure) => isCurrent && setError(engineErrorText(failure)),
      )
      .finally(() => isCurrent && setIsLoading(false));
    return () => {
      isCurrent = false;
    };
  }, [engine, botId, refreshCount]);

  // Both ids are required because a file is downloaded through its message.
  const shared = useMemo(
    () => (library?.files ?? []).filter(({ threadId, messageId }) => threadId && messageId),
    [library],
  );
  const folders = useMemo(
    () => (bot && library ? groupByThread(bot, library.folderFiles) : []),
    [bot, library],
  );
  // Only raises the counter. The effect does the loading, and the caller sees the same number as
  // `round`.
  const refresh = () => setRefreshCount((count) => count + 1);
  return {
    isReady: library !== undefined,
    isLoading,
    error,
    shared,
    folders,
    round: refreshCount,
    refresh,
  };
}
