import type { Store } from '../../../engine/store';
import { translate } from '../../../i18n/translate';
import { downloadText } from '../../code/downloadText';
import { ExportErrorSeq77 } from '../../sandbox/createFrameExports';
import type { SandboxExports } from '../../sandbox/sandboxTypes';
import { saveBlob } from '../../saveFile';
import { artifactFileName, firstTableHtml } from '../artifacts';
import type { ExportKind, PanelContext, PanelView } from '../panel/panelContext';
import { printAsPdf } from './printAsPdf';
import { buildStaticPage, saveOffline } from './saveOffline';
import { svgToPng } from './svgToPng';

type OpenApp = Pick<SandboxExports, 'exportPng' | 'snapshot'>;

const createTablePage = (code: string): string =>
  `<!doctype html><html><head><meta charset="utf-8"><title>Tolva</title></head><body>${firstTableHtml(code)}</body></html>`;

/** Saves the artifact in the file format of its kind. */
async function downloadArtifact(context: PanelContext): Promise<void> {
  const { artifact, diagramSvg } = context;
  const { kind, code } = artifact;
  const name = artifactFileName(artifact);
  if (kind === 'html') await saveOffline(context, name, 'Tolva');
  else if (kind === 'table') downloadText(name, createTablePage(code), 'text/html;charset=utf-8');
  else if (kind === 'svg') downloadText(name, code, 'image/svg+xml');
  else if (diagramSvg) downloadText(name, diagramSvg, 'image/svg+xml');
  else downloadText(name.replace(/\.svg$/, '.mmd'), code);
}

/** Derives the name of an exported file from the name of the artifact's own file. */
const exportFileName = (fileName: string, extension: 'png' | 'html'): string =>
  `${fileName.replace(/\.(html|svg|mmd)$/i, '')}${extension === 'html' ? '-offline' : ''}.${extension}`;

/** Saves the content of a base64 data URL as a file. */
function downloadDataUrl(fileName: string, dataUrl: string): void {
  const comma = dataUrl.indexOf(',');
  const type = /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? 'application/octet-stream';
  const bytes = Uint8Array.from(atob(dataUrl.slice(comma + 1)), (one) => one.charCodeAt(0));
  saveBlob(new Blob([bytes], { type }), fileName);
}

const savePng = ({ artifact }: PanelContext, dataUrl: string) =>
  downloadDataUrl(exportFileName(artifactFileName(artifact), 'png'), dataUrl);

const formatPngError = (error: unknown) =>
  error instanceof ExportErrorSeq77 && error.message
    ? translate('Ошибка экспорта PNG: {value0}', { value0: error.message.slice(0, 80) })
    : translate('Не получилось сделать PNG — попробуйте PDF или .html');

async function exportAppAsPng(context: PanelContext, app: OpenApp): Promise<void> {
  try {
    savePng(context, await app.exportPng());
  } catch (error) {
    context.notify(formatPngError(error));
  }
}

async function exportSvgAsPng(context: PanelContext): Promise<void> {
  const { kind, code } = context.artifact;
  const svg = kind === 'svg' ? code : context.diagramSvg;
  if (!svg) throw new Error('The diagram is not drawn.');
  savePng(context, await svgToPng(svg));
}

async function printArtifact(context: PanelContext, app: OpenApp | null): Promise<void> {
  const staticHtml = buildStaticPage(context);
  if (staticHtml === null) throw new Error('The diagram is not drawn.');
  const liveHtml = await app?.snapshot().catch(() => null);
  printAsPdf(liveHtml ?? staticHtml, context.title);
}

/**
 * Creates the actions that export the shown version as PNG, PDF or offline HTML. Only one export
 * runs at a time.
 */
export function createExports(
  view: Store<PanelView>,
  getContext: () => PanelContext,
  getApp: () => SandboxExports | null,
) {
  /** Whether a PNG export is waiting until the artifact runs in the sandbox. */
  let isPngPending = false;
  let endSandboxExport = () => {};

  /** Waits for the artifact in the sandbox, which cannot reply after the preview was closed. */
  const whilePreviewIsOpen = (reply: Promise<string>): Promise<string> =>
    Promise.race([
      reply,
      new Promise<never>((_, reject) => {
        endSandboxExport = () => reject(new Error('The preview was closed.'));
      }),
    ]);

  /** Returns the exports of the running artifact, which end when the preview is closed. */
  function getOpenApp(): OpenApp | null {
    const app = getApp();
    return (
      app && {
        exportPng: () => whilePreviewIsOpen(app.exportPng()),
        snapshot: () => whilePreviewIsOpen(app.snapshot()),
      }
    );
  }

  async function notifyIfFailed(work: Promise<void>): Promise<void> {
    const { notify } = getContext();
    await work.catch(() => notify(translate('Экспорт не удался — попробуйте ещё раз')));
  }

  return {
    async runCanvasExport(kind: ExportKind): Promise<void> {
      if (view.get().exporting) return;
      const context = getContext();
      const app = getOpenApp();
      const isSvg = ['svg', 'mermaid'].includes(context.artifact.kind);
      isPngPending = kind === 'png' && !isSvg && !app;
      view.set({ exporting: kind });
      if (isPngPending) {
        view.set(({ screenshotFrame }) => ({
          screenshotFrame: screenshotFrame + 1,
          mode: 'connecting',
        }));
        context.showPreview();
        return;
      }
      if (kind === 'html') {
        const { artifact, title } = context;
        await notifyIfFailed(
          saveOffline(context, exportFileName(artifactFileName(artifact), 'html'), title),
        );
      } else if (kind === 'pdf') await notifyIfFailed(printArtifact(context, app));
      else if (app && !isSvg) await exportAppAsPng(context, app);
      else await notifyIfFailed(exportSvgAsPng(context));
      view.set({ exporting: null });
    },

    /**
     * Completes the pending PNG export once the sandbox is ready, or cancels it if the sandbox is
     * unavailable.
     */
    async finishPendingPng(): Promise<void> {
      const app = getOpenApp();
      if (!isPngPending || (!app && view.get().mode !== 'fallback')) return;
      isPngPending = false;
      const context = getContext();
      if (app) await exportAppAsPng(context, app);
      else {
        view.set({ screenshotFrame: 0 });
        context.notify(
          translate(
            'Для PNG нужна живая песочница, а она сейчас недоступна. Возьмите PDF или .html',
          ),
        );
      }
      view.set({ exporting: null });
    },

    /** Ends the exports that need the preview, because the user has closed it. */
    handlePreviewClose(): void {
      endSandboxExport();
      if (!isPngPending) return;
      isPngPending = false;
      view.set({ exporting: null, screenshotFrame: 0 });
      getContext().notify(formatPngError(null));
    },

    download: (): Promise<void> => notifyIfFailed(downloadArtifact(getContext())),
  };
}
