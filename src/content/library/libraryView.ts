import { createStore } from '../../engine/store';
import { openTool, openToolWithData } from './openTool';
import { parseToolData } from './toolData';
import { readTools, type ToolChanges, updateTool } from './toolStore';
import type { CanvasTool } from './types';

export type LibraryTab = 'tools' | 'templates';

export interface LibraryState {
  tab: LibraryTab;
  tools: readonly CanvasTool[];
  search: string;
  isArchive: boolean;
  /** The tool whose title is edited, and the one that waits for data; never both. */
  renamedId: string | null;
  dataId: string | null;
  /** The key of a text. A new object shows it anew. */
  note: { text: string } | null;
}

export type LibraryView = ReturnType<typeof createLibraryView>;

interface Surroundings {
  accountId: string | null;
  /** The newest data of the open thread. */
  readThreadJson: () => string | null;
  onClose: () => void;
}

const dataErrors = {
  empty: 'Вставьте JSON с данными',
  'too-large': 'Данные больше 512 КБ — сократите JSON',
  'not-json': 'Это не JSON — проверьте скобки и кавычки',
};

/** The library while its dialog is open. */
export function createLibraryView(
  tab: LibraryTab,
  { accountId, readThreadJson, onClose }: Surroundings,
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
  const tell = (text: string) => view.set({ note: { text } });

  function change(tool: CanvasTool, changes: ToolChanges, done?: string): boolean {
    const tools = updateTool(tool.id, changes, accountId);
    view.set({ tools: tools ?? readTools(accountId) });
    const text = tools ? done : 'Не удалось сохранить изменение — на устройстве нет места.';
    if (text) tell(text);
    return tools !== null;
  }

  return {
    view,
    tell,
    readThreadJson,

    /** After something outside changed the library. */
    reload: () => view.set({ tools: readTools(accountId) }),

    open(tool: Parameters<typeof openTool>[0]): void {
      openTool(tool);
      onClose();
    },

    startRename: (tool: CanvasTool) => view.set({ renamedId: tool.id, dataId: null }),

    rename(tool: CanvasTool, title: string): void {
      view.set({ renamedId: null });
      if (title.trim()) change(tool, { title });
    },

    setArchived: (tool: CanvasTool, archived: boolean) =>
      change(
        tool,
        { archived },
        archived ? 'Убрано в архив — можно вернуть' : 'Инструмент возвращён',
      ),

    askForData: (tool: CanvasTool) => view.set({ dataId: tool.id, renamedId: null }),

    openWithData(tool: CanvasTool, text: string): void {
      const result = parseToolData(text);
      if ('error' in result) {
        tell(dataErrors[result.error]);
        return;
      }
      // The tool opens with its data also when the device has no room to remember them.
      change(tool, { lastData: text.trim() });
      openToolWithData(tool, result.data, accountId);
      onClose();
    },
  };
}
