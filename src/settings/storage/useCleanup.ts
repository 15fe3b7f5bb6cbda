import { useEffect, useRef, useState } from 'react';
import { EngineError } from '../../engine/errors';
import { type StorageClient, storageIdempotencyKey } from '../../engine/storageClient';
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

interface Dialog {
  /** Null while the dialog is closed. */
  request: CleanupRequest | null;
  preview: CleanupPreview | null;
  isLoading: boolean;
  error: string | null;
}

const closed: Dialog = { request: null, preview: null, isLoading: false, error: null };

const isStale = (failure: unknown) =>
  failure instanceof EngineError && failure.code === 'PREVIEW_STALE';

function send(
  client: StorageClient,
  { action, selection }: CleanupRequest,
  id: string,
  key: string,
): Promise<StorageJob> {
  if (action === 'archive') return client.archive(selection, id, key);
  if (action === 'restore') return client.restoreTrash(id, key);
  return client.commitCleanup(id, key);
}

interface Hearers {
  /** A new look begins. */
  onLook: () => void;
  onJob: (job: StorageJob) => void;
  /** Reads the sizes anew. */
  onDone: () => Promise<unknown>;
}

/** A clean-up in two steps: the engine says what it would do, then the user lets it do exactly that. */
export function useCleanup(client: StorageClient, { onLook, onJob, onDone }: Hearers) {
  const { t } = useI18n();
  const [dialog, setDialog] = useState(closed);
  const [isCommitting, setIsCommitting] = useState(false);
  const [commitError, setCommitError] = useState<string | null>(null);
  const looking = useRef(new AbortController());
  const isBusy = useRef(false);
  /** A repeated attempt on one preview does it only once. */
  const keys = useRef(new Map<string, string>());
  useEffect(() => () => looking.current.abort(), []);
  const { request, preview, isLoading } = dialog;

  const look = async (wanted: CleanupRequest) => {
    looking.current.abort();
    looking.current = new AbortController();
    const { signal } = looking.current;
    // The last look stays in view until the next is there, and with it the focus.
    setDialog((before) => ({
      ...closed,
      preview: before.request?.action === wanted.action ? before.preview : null,
      request: wanted,
      isLoading: true,
    }));
    setCommitError(null);
    onLook();
    const found = await client
      .previewCleanup(wanted.action, wanted.selection, undefined, signal)
      .then(
        (next) => ({ preview: next }),
        (failure) => ({ error: storageErrorText(failure) }),
      );
    if (!signal.aborted) setDialog({ ...closed, request: wanted, ...found });
  };

  const lookAgain = async (wanted: CleanupRequest) => {
    await look(wanted);
    setCommitError(t('С тех пор что-то изменилось. Ничего не сделано, список обновлён.'));
  };

  const close = () => {
    if (isBusy.current) return;
    looking.current.abort();
    setDialog(closed);
    setCommitError(null);
  };

  const commit = async () => {
    if (!request || !preview || isLoading || isBusy.current) return;
    // What it would delete could never come back.
    if (request.action === 'purge') return;
    if (isPreviewExpired(preview)) return lookAgain(request);
    const { previewId } = preview;
    const key = keys.current.get(previewId) ?? storageIdempotencyKey();
    keys.current.set(previewId, key);
    isBusy.current = true;
    setIsCommitting(true);
    setCommitError(null);
    try {
      onJob(await send(client, request, previewId, key));
      setDialog(closed);
      await onDone();
    } catch (failure) {
      if (isStale(failure)) await lookAgain(request);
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
    open: (action: CleanupAction) => look(cleanupPreviewRequest(action)),
    refresh: () => request && look(request),
    pin: (id: string) => request && !isLoading && !isCommitting && look(togglePin(request, id)),
    commit,
    close,
  };
}

export type Cleanup = ReturnType<typeof useCleanup>;
