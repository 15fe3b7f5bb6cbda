import { useEffect, useRef, useState } from 'react';
import { EngineError } from '../../engine/errors';
import { newUuid } from '../../engine/newUuid';
import type { StorageClient } from '../../engine/storageClient';
import type { CleanupPreview, StorageJob } from '../../engine/storageRecords';
import { useI18n } from '../../i18n/I18nProvider';
import {
  type CleanupAction,
  type CleanupRequest,
  cleanupPreviewRequest,
  isPreviewExpired,
  togglePin,
} from './cleanupActions';
import { storageErrorText } from './storageTexts';

interface DialogState {
  /** Null while the dialog is closed. */
  request: CleanupRequest | null;
  preview: CleanupPreview | null;
  isLoading: boolean;
  error: string | null;
}

const closedDialog: DialogState = { request: null, preview: null, isLoading: false, error: null };

const isStale = (failure: unknown) =>
  failure instanceof EngineError && failure.code === 'PREVIEW_STALE';

function startCleanup(
  client: StorageClient,
  { action, selection }: CleanupRequest,
  id: string,
  key: string,
): Promise<StorageJob> {
  if (action === 'archive') return client.archive(selection, id, key);
  if (action === 'restore') return client.restoreTrash(id, key);
  return client.commitCleanup(id, key);
}

interface CleanupCallbacks {
  /** Called before a new preview loads. */
  onPreview: () => void;
  onJob: (job: StorageJob) => void;
  /** Called after a cleanup, to reload the sizes. */
  onDone: () => Promise<unknown>;
}

/**
 * Runs a cleanup in two steps: the engine previews the changes, then the user confirms exactly
 * this preview.
 */
export function useCleanup(client: StorageClient, { onPreview, onJob, onDone }: CleanupCallbacks) {
  const { t } = useI18n();
  const [dialog, setDialog] = useState(closedDialog);
  const [isCommitting, setIsCommitting] = useState(false);
  const [commitError, setCommitError] = useState<string | null>(null);
  const previewController = useRef(new AbortController());
  const isBusy = useRef(false);
  /**
   * An idempotency key for each preview. The engine runs requests with the same key only once, so
   * a retry does not repeat the cleanup.
   */
  const idempotencyKeys = useRef(new Map<string, string>());
  useEffect(() => () => previewController.current.abort(), []);
  const { request, preview, isLoading } = dialog;

  const loadPreview = async (newRequest: CleanupRequest) => {
    previewController.current.abort();
    previewController.current = new AbortController();
    const { signal } = previewController.current;
    // The dialog hides the previous preview while a new one loads. It stays in the page, so that
    // the keyboard focus can return to the same item.
    setDialog((before) => ({
      ...closedDialog,
      preview: before.request?.action === newRequest.action ? before.preview : null,
      request: newRequest,
      isLoading: true,
    }));
    setCommitError(null);
    onPreview();
    const result = await client
      .previewCleanup(newRequest.action, newRequest.selection, undefined, signal)
      .then(
        (next) => ({ preview: next }),
        (failure) => ({ error: storageErrorText(failure) }),
      );
    if (!signal.aborted) setDialog({ ...closedDialog, request: newRequest, ...result });
  };

  const refreshStalePreview = async (staleRequest: CleanupRequest) => {
    await loadPreview(staleRequest);
    setCommitError(t('С тех пор что-то изменилось. Ничего не сделано, список обновлён.'));
  };

  const close = () => {
    if (isBusy.current) return;
    previewController.current.abort();
    setDialog(closedDialog);
    setCommitError(null);
  };

  const commit = async () => {
    if (!request || !preview || isLoading || isBusy.current) return;
    // Permanent deletion is only previewed, because it cannot be undone.
    if (request.action === 'purge') return;
    if (isPreviewExpired(preview)) return refreshStalePreview(request);
    const { previewId } = preview;
    const key = idempotencyKeys.current.get(previewId) ?? newUuid();
    idempotencyKeys.current.set(previewId, key);
    isBusy.current = true;
    setIsCommitting(true);
    setCommitError(null);
    try {
      onJob(await startCleanup(client, request, previewId, key));
      setDialog(closedDialog);
      await onDone();
    } catch (failure) {
      if (isStale(failure)) await refreshStalePreview(request);
      else setCommitError(storageErrorText(failure));
    } finally {
      isBusy.current = false;
      setIsCommitting(false);
    }
  };

  return {
    ...dialog,
    isCommitting,
    commitError,
    open: (action: CleanupAction) => loadPreview(cleanupPreviewRequest(action)),
    refresh: () => request && loadPreview(request),
    pin: (id: string) =>
      request && !isLoading && !isCommitting && loadPreview(togglePin(request, id)),
    commit,
    close,
  };
}

export type Cleanup = ReturnType<typeof useCleanup>;
