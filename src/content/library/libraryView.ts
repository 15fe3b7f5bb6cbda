import { emitPageEvent } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { openCanvas } from '../canvas/openCanvas';
import { setHydrateHandoff } from '../sandbox/initialAppData';
import { accountStateKey, isTrustedStateKey } from '../sandbox/stateStore';
import { parseToolData } from './toolData';
import { readTools, type ToolChanges, updateTool } from './toolStore';
import type { CanvasTool } from './types';

type OpenableTool = Pick<CanvasTool, 'kind' | 'html' | 'title' | 'stateKey'>;

/** Opens a tool in the canvas with its stored state. */
function openTool({ kind, html, title, stateKey }: OpenableTool): void {
  openCanvas({
    kind,
    code: html,
    title,
    tab: 'preview',
    ...(isTrustedStateKey(stateKey) && { stateKey78: stateKey }),
  });
}

/** Opens a tool in the canvas and passes it new data once it runs. */
function openToolWithData(
  tool: OpenableTool,
  data: unknown,
  accountId: string | null | undefined,
): void {
  const stateKey = accountStateKey(accountId, tool.stateKey);
  setHydrateHandoff(stateKey, data);
  emitPageEvent('tolva:canvas-hydrate-seq78', { stateKey, data });
  openTool(tool);
}

export type LibraryTab = 'tools' | 'templates';

export interface LibraryState {
  tab: LibraryTab;
  tools: readonly CanvasTool[];
  search: string;
  isArchive: boolean;
  /**
   * The ids of the tool that is being renamed and of the tool whose data form is open. At most
   * one of them is set.
   */
  renamedId: string | null;
  dataId: string | null;
  /**
   * The translation key of a notice. Each notice is a new object, so that a repeated text is
   * shown again.
   */
  note: { text: string } | null;
}

export type LibraryView = ReturnType<typeof createLibraryView>;

interface LibraryOptions {
  accountId: string | null;
  /** Returns the latest JSON block in the open thread. */
  readThreadJson: () => string | null;
  onClose: () => void;
}

const dataErrors = {
  empty: 'Вставьте JSON с данными',
  'too-large': 'Данные больше 512 КБ — сократите JSON',
  'not-json': 'Это не JSON — проверьте скобки и кавычки',
};

/** The state and the actions of the library dialog. */
export function createLibraryView(
  tab: LibraryTab,
  { accountId, readThreadJson, onClose }: LibraryOptions,
) {
  const view = createStore<LibraryState>({
    tab,
    tools: readTools(accountId),
    search: '',
    isArchive: false,
    renamedId: null,
    dataId: null,
    note: null,
  });
  const notify = (text: string) => view.set({ note: { text } });

  function changeTool(tool: CanvasTool, changes: ToolChanges, successText?: string): boolean {
    const tools = updateTool(tool.id, changes, accountId);
    view.set({ tools: tools ?? readTools(accountId) });
    const text = tools ? successText : 'Не удалось сохранить изменение — на устройстве нет места.';
    if (text) notify(text);
    return tools !== null;
  }

  return {
    view,
    notify,
    readThreadJson,

    /** Must be called after the stored library was changed outside this dialog. */
    reload: () => view.set({ tools: readTools(accountId) }),

    open(tool: Parameters<typeof openTool>[0]): void {
      openTool(tool);
      onClose();
    },

    startRename: (tool: CanvasTool) => view.set({ renamedId: tool.id, dataId: null }),

    rename(tool: CanvasTool, title: string): void {
      view.set({ renamedId: null });
      if (title.trim()) changeTool(tool, { title });
    },

    setArchived: (tool: CanvasTool, archived: boolean) =>
      changeTool(
        tool,
        { archived },
        archived ? 'Убрано в архив — можно вернуть' : 'Инструмент возвращён',
      ),

    askForData: (tool: CanvasTool) => view.set({ dataId: tool.id, renamedId: null }),

    openWithData(tool: CanvasTool, text: string): void {
      const result = parseToolData(text);
      if ('error' in result) {
        notify(dataErrors[result.error]);
        return;
      }
      // The tool opens with the new data even if the device storage is full.
      changeTool(tool, { lastData: text.trim() });
      openToolWithData(tool, result.data, accountId);
      onClose();
    },
  };
}
