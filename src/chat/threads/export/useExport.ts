import { useState } from 'react';
import { writeClipboardText } from '../../../content';
import { downloadText } from '../../../content/code/downloadText';
import { exportThreadMarkdown } from '../../../engine/endpoints/threads';
import { engineErrorText } from '../../../engine/errorTexts';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';
import type { Period } from './period';

export type ExportAction = 'copy' | 'download';

type Outcome = { error: string } | { success: string };

export const exportFileName = (name: string): string =>
  name.endsWith('.md') ? name : 'tolva-conversation.md';

async function exportThread(
  { api }: EngineState,
  threadId: string,
  period: Period,
  action: ExportAction,
): Promise<Outcome> {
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
    success: outcome && 'success' in outcome ? outcome.success : null,
    clearSuccess: () => setOutcome((last) => (last && 'error' in last ? last : null)),
    async run(action: ExportAction, period: Period): Promise<void> {
      const threadId = engine.get().selection?.threadId;
      if (!threadId || running) return;
      setRunning(action);
      setOutcome(null);
      setOutcome(await exportThread(engine, threadId, period, action));
      setRunning(null);
    },
  };
}
