import { BookmarkPlus, Download, type LucideIcon, PencilLine, Share, Wrench } from 'lucide-react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { translate } from '../../../i18n/translate';
import { artifactFileName } from '../artifacts';
import { editInChat, saveAsTool } from './chatActions';
import type { PanelParts } from './panelParts';

export interface PanelAction {
  mark: `data-canvas-${string}`;
  label: string;
  hint?: string;
  Icon: LucideIcon;
  onClick: () => void;
}

const openLibrary = () => emitPageEvent('tolva:canvas-library-seq78', {});

/** What the panel offers before and after its export menu. */
export function panelActions({ facts, session }: PanelParts): {
  keep: PanelAction[];
  take: PanelAction[];
} {
  const saveTool: PanelAction = {
    mark: 'data-canvas-save-tool-seq78',
    label: translate('Сохранить в «Мои инструменты»'),
    Icon: BookmarkPlus,
    onClick: () => saveAsTool(facts),
  };
  const share: PanelAction = {
    mark: 'data-canvas-share-seq78',
    label: translate('Поделиться'),
    Icon: Share,
    onClick: () => session.view.set({ isSharing: true }),
  };
  const library: PanelAction = {
    mark: 'data-canvas-library-seq78',
    label: translate('Мои инструменты'),
    Icon: Wrench,
    onClick: openLibrary,
  };
  const download = translate('Скачать файл');
  return {
    keep: [saveTool, share, library],
    take: [
      {
        mark: 'data-canvas-download-seq70',
        label: download,
        hint: `${download} · ${artifactFileName(facts.artifact)}`,
        Icon: Download,
        onClick: session.download,
      },
      {
        mark: 'data-canvas-edit-seq70',
        label: translate('Править этот блок'),
        Icon: PencilLine,
        onClick: () => editInChat(facts),
      },
    ],
  };
}
