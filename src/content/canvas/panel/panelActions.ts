/*
 * Builds the panel's button descriptions as plain data, so the component that draws them needs no
 * knowledge of what a click does. Handlers close over the context and session passed in, and
 * labels are translated on each call. Clicks end in a chat action, a change of the session's view,
 * a page event or the session's download.
 */
import { BookmarkPlus, Download, type LucideIcon, PencilLine, Share, Wrench } from 'lucide-react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { translate } from '../../../i18n/translate';
import { artifactFileName } from '../artifacts';
import { editInChat, saveAsTool } from './chatActions';
import type { PanelProps } from './panelContext';

export interface PanelAction {
  dataAttribute: `data-canvas-${string}`;
  label: string;
  tooltip?: string;
  Icon: LucideIcon;
  onClick: () => void;
}

const openLibrary = () => emitPageEvent('tolva:canvas-library-seq78', {});

/** Returns the buttons of the panel, in two lists: those before and those after the export menu. */
export function getPanelActions({ context, session }: PanelProps): {
  beforeExport: PanelAction[];
  afterExport: PanelAction[];
} {
  const saveTool: PanelAction = {
    dataAttribute: 'data-canvas-save-tool-seq78',
    label: translate('Сохранить в «Мои инструменты»'),
    Icon: BookmarkPlus,
    // The wrapper passes the context on in place of the click event.
    onClick: () => saveAsTool(context),
  };
  const share: PanelAction = {
    dataAttribute: 'data-canvas-share-seq78',
    label: translate('Поделиться'),
    Icon: Share,
    // Only sets a flag in the view store; whatever draws from that store has to react to it.
    onClick: () => session.view.set({ isSharing: true }),
  };
  const library: PanelAction = {
    dataAttribute: 'data-canvas-library-seq78',
    label: translate('Мои инструменты'),
    Icon: Wrench,
    onClick: openLibrary,
  };
  // Shared by the label and the tooltip, which adds the file name.
  const download = translate('Скачать файл');
  return {
    beforeExport: [saveTool, share, library],
    afterExport: [
      {
        dataAttribute: 'data-canvas-download-seq70',
        label: download,
        tooltip: `${download} · ${artifactFileName(context.artifact)}`,
        Icon: Download,
        onClick: session.download,
      },
      {
        dataAttribute: 'data-canvas-edit-seq70',
        label: translate('Править этот блок'),
        Icon: PencilLine,
        onClick: () => editInChat(context),
      },
    ],
  };
}
