/*
 * Downloads a library file from its chat message, then either opens it as a preview or saves it.
 * `useAction` holds the running action and the error, while this hook holds the open preview.
 */
import { useState } from 'react';
import { saveBlob } from '../../../../content/saveFile';
import { downloadMessageFile } from '../../../../engine/endpoints/attachments';
import type { LibraryItem } from '../../../../engine/records/workspaceTypes';
import { useI18n } from '../../../../i18n/I18nProvider';
import { useAction } from '../../../../shell/kit/useAction';
import { useWorkspace } from '../../../../shell/screens/useWorkspace';
import { type Preview, previewFile } from './previewFile';

export type FileAction = 'preview' | 'download';

/**
 * Combines action and item, so that a row can tell its own running preview from a download or from
 * another row.
 */
const getActionName = ({ id }: LibraryItem, action: FileAction) => `${action} ${id}`;

/** Previews and downloads files of the library, one at a time. */
export function useFileActions() {
  const { t } = useI18n();
  const { api } = useWorkspace().engine;
  const { running, run, error, setError } = useAction();
  const [preview, setPreview] = useState<Preview | null>(null);

  async function open(item: LibraryItem, action: FileAction): Promise<void> {
    const { threadId, messageId, path, name } = item;
    if (!threadId || !messageId) return;
    await run(getActionName(item, action), async () => {
      const { blob, filename } = await downloadMessageFile(api, threadId, messageId, path);
      const previewContent = action === 'preview' ? await previewFile(item, blob) : null;
      // A preview ends the action here. A plain download goes on to be saved, and so does a file
      // that cannot be previewed, such as a PDF; the latter also shows a message.
      if (previewContent) return setPreview(previewContent);
      saveBlob(blob, item.kind === 'page' || item.kind === 'app' ? filename : name);
      if (action === 'preview') setError(t('Предпросмотр этого материала недоступен'));
    });
  }

  return {
    open,
    isRunning: (item: LibraryItem, action: FileAction) => running === getActionName(item, action),
    isBusy: running !== null,
    error,
    preview,
    closePreview: () => setPreview(null),
  };
}
