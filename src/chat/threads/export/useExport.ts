/*
 * Fetches a thread as Markdown, then copies it or passes it to the browser as a download. The
 * exportThread function turns success and failure alike into an Outcome with translated text, and
 * the hook keeps the latest one next to the running action. Callers read the outcome as separate
 * error, empty and success values, of which error and success are not set together.
 */
import { useState } from 'react';
import { writeClipboardText } from '../../../content';
import { downloadText } from '../../../content/code/downloadText';
import { exportThreadMarkdown } from '../../../engine/endpoints/threads';
import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';
import type { Period } from './period';

export type ExportAction = 'copy' | 'download';

interface Failure {
  error: string;
  /** The action, if its period holds no message. */
  empty?: ExportAction;
}

/**
 * The hook tells the two shapes apart by which key is present, so an outcome must not carry both
 * error and success.
 */
type Outcome = Failure | { success: string };

/**
 * The check is case-sensitive and looks only at the ending. An empty name or notes.txt gets the
 * default name.
 */
export const exportFileName = (name: string): string =>
  name.endsWith('.md') ? name : 'tolva-conversation.md';

async function exportThread(
  { api }: EngineState,
  threadId: string,
  period: Period,
  action: ExportAction,
): Promise<Outcome> {
  // The block covers the request, reading the blob and the delivery, so a failure in one of them
  // becomes an error text for the dialog.
  try {
    const { blob, filename } = await exportThreadMarkdown(api, threadId, period);
    const text = await blob.text();
    if (action === 'download') {
      downloadText(exportFileName(filename), text, 'text/markdown;charset=utf-8');
      return { success: translate('Файл передан браузеру для скачивания') };
    }
    return (await writeClipboardText(text))
      ? { success: translate('Markdown скопирован') }
      : { error: translate('Буфер обмена недоступен. Скачайте файл .md.') };
  } catch (failure) {
    // An empty period is not a general failure. For 7 days the outcome names the action so that it
    // can be repeated for everything, while for 'all' there is nothing more to offer.
    if (failure instanceof EngineError && failure.code === 'no_messages') {
      return period === 'all'
        ? { error: translate('В этом диалоге пока нет сообщений.') }
        : { error: translate('За этот период сообщений нет.'), empty: action };
    }
    return { error: engineErrorText(failure) };
  }
}

/** Exports the selected thread. Only one export runs at a time. */
export function useExport(engine: EngineState) {
  const [running, setRunning] = useState<ExportAction | null>(null);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  return {
    running,
    error: outcome && 'error' in outcome ? outcome.error : null,
    empty: outcome && 'empty' in outcome ? outcome.empty : undefined,
    success: outcome && 'success' in outcome ? outcome.success : null,
    /** Removes what no longer applies after another period was chosen. */
    clearSuccess: () =>
      setOutcome((last) => (last && 'error' in last && !last.empty ? last : null)),
    async run(action: ExportAction, period: Period): Promise<void> {
      // Read when the export starts, so it uses the thread selected at that moment, and later
      // selections do not affect it.
      const threadId = engine.get().selection?.threadId;
      if (!threadId || running) return;
      setRunning(action);
      // Removes the previous message so that it is not shown beside the spinner of the new export.
      setOutcome(null);
      setOutcome(await exportThread(engine, threadId, period, action));
      setRunning(null);
    },
  };
}
