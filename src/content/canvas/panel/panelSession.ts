import { onPageEvent } from '../../../engine/pageEvents';
import { createStore } from '../../../engine/store';
import { translate } from '../../../i18n/translate';
import { takeHydrateHandoff } from '../../sandbox/hydrateHandoff';
import type { CanvasExports, SandboxMode } from '../../sandbox/types';
import { createExports } from '../exports/createExports';
import { createPicking } from './createPicking';
import type { PanelFacts, PanelView } from './panelFacts';

export type PanelSession = ReturnType<typeof createPanelSession>;

/** Everything that happens between the panel and one shown version. */
export function createPanelSession(read: () => PanelFacts) {
  const view = createStore<PanelView>({
    mode: 'connecting',
    pictureFrame: 0,
    isPickable: false,
    isPicking: false,
    isSharing: false,
    exporting: null,
  });
  let app: CanvasExports | null = null;
  const exports = createExports(view, read, () => app);
  const picking = createPicking(view, read, () => app);

  /** What the library left for this app. */
  function takeFreshData(): void {
    const { stateKey, notify } = read();
    const data = app ? takeHydrateHandoff(stateKey) : undefined;
    if (data === undefined) return;
    notify(
      app?.hydrate(data)
        ? translate('Данные обновлены')
        : translate('Песочница пока не принимает данные — обновится после выкладки canvas.v3'),
    );
  }

  return {
    view,
    runCanvasExport: exports.runCanvasExport,
    download: exports.download,
    togglePicking: picking.toggle,
    endPicking: picking.end,
    hearPicked: picking.hearPicked,

    hearMode(mode: SandboxMode): void {
      view.set({ mode });
      exports.settlePicture();
      picking.check();
    },

    hearApp(api: CanvasExports | null): void {
      app = api;
      exports.settlePicture();
      picking.check();
      takeFreshData();
    },

    /** Until the returned function is called. */
    listen(): () => void {
      // The app may be open already, and the library opens it only after it has told of the data.
      return onPageEvent('tolva:canvas-hydrate-seq78', () => window.setTimeout(takeFreshData));
    },
  };
}
