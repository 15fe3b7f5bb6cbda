import type { Store } from '../../../engine/store';
import { translate } from '../../../i18n/translate';
import { ExportErrorSeq77 } from '../../sandbox/frameExports';
import type { SandboxExports } from '../../sandbox/types';
import { artifactFileName } from '../artifacts';
import type { ExportKind, PanelFacts, PanelView } from '../panel/panelFacts';
import { downloadArtifact } from './downloadArtifact';
import { downloadDataUrl, exportFileName } from './downloadDataUrl';
import { printAsPdf } from './printAsPdf';
import { saveOffline, stillPage } from './saveOffline';
import { svgToPng } from './svgToPng';

const savePicture = ({ artifact }: PanelFacts, dataUrl: string) =>
  downloadDataUrl(exportFileName(artifactFileName(artifact), 'png'), dataUrl);

const pictureFailure = (error: unknown) =>
  error instanceof ExportErrorSeq77 && error.message
    ? translate('Ошибка экспорта PNG: {value0}', { value0: error.message.slice(0, 80) })
    : translate('Не получилось сделать PNG — попробуйте PDF или .html');

async function pictureApp(facts: PanelFacts, app: SandboxExports): Promise<void> {
  try {
    savePicture(facts, await app.exportPng());
  } catch (error) {
    facts.notify(pictureFailure(error));
  }
}

async function pictureDrawing(facts: PanelFacts): Promise<void> {
  const { kind, code } = facts.artifact;
  const svg = kind === 'svg' ? code : facts.drawing;
  if (!svg) throw new Error('The diagram is not drawn.');
  savePicture(facts, await svgToPng(svg));
}

async function print(facts: PanelFacts, app: SandboxExports | null): Promise<void> {
  const still = stillPage(facts);
  if (still === null) throw new Error('The diagram is not drawn.');
  const live = await app?.snapshot().catch(() => null);
  printAsPdf(live ?? still, facts.title);
}

/** Saves the shown version as a picture, on paper or as one file; one export at a time. */
export function createExports(
  view: Store<PanelView>,
  read: () => PanelFacts,
  getApp: () => SandboxExports | null,
) {
  /** A picture is due as soon as the artifact stands in the sandbox. */
  let isPicturePending = false;

  async function orFail(work: Promise<void>): Promise<void> {
    const { notify } = read();
    await work.catch(() => notify(translate('Экспорт не удался — попробуйте ещё раз')));
  }

  return {
    async runCanvasExport(kind: ExportKind): Promise<void> {
      if (view.get().exporting && !isPicturePending) return;
      const facts = read();
      const app = getApp();
      const isDrawing = ['svg', 'mermaid'].includes(facts.artifact.kind);
      isPicturePending = kind === 'png' && !isDrawing && !app;
      view.set({ exporting: kind });
      if (isPicturePending) {
        view.set(({ pictureFrame }) => ({ pictureFrame: pictureFrame + 1, mode: 'connecting' }));
        facts.showPreview();
        return;
      }
      if (kind === 'html') {
        const { artifact, title } = facts;
        await orFail(saveOffline(facts, exportFileName(artifactFileName(artifact), 'html'), title));
      } else if (kind === 'pdf') await orFail(print(facts, app));
      else if (app && !isDrawing) await pictureApp(facts, app);
      else await orFail(pictureDrawing(facts));
      view.set({ exporting: null });
    },

    /** Takes the picture that is due, or gives it up where the sandbox cannot run. */
    async settlePicture(): Promise<void> {
      const app = getApp();
      if (!isPicturePending || (!app && view.get().mode !== 'fallback')) return;
      isPicturePending = false;
      const facts = read();
      if (app) await pictureApp(facts, app);
      else {
        view.set({ pictureFrame: 0 });
        facts.notify(
          translate(
            'Для PNG нужна живая песочница, а она сейчас недоступна. Возьмите PDF или .html',
          ),
        );
      }
      view.set({ exporting: null });
    },

    download: (): Promise<void> => orFail(downloadArtifact(read())),
  };
}
