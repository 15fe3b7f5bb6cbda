import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { onPageEvent } from '../../../engine/pageEvents';
import { createStore } from '../../../engine/store';
import { translate } from '../../../i18n/translate';
import { takeHydrateHandoff } from '../../sandbox/initialAppData';
import type { CanvasExports, SandboxMode } from '../../sandbox/sandboxTypes';
import { createExports } from '../exports/createExports';
import { createElementPicker } from './createElementPicker';
import type { PanelContext, PanelView } from './panelContext';

export type PanelSession = ReturnType<typeof createPanelSession>;

/** The state and the actions of the panel for one shown version. */
export function createPanelSession(getContext: () => PanelContext) {
  const view = createStore<PanelView>({
    mode: 'connecting',
    screenshotFrame: 0,
    isPickable: false,
    isPicking: false,
    isSharing: false,
    exporting: null,
  });
  let app: CanvasExports | null = null;
  const exports = createExports(view, getContext, () => app);
  const elementPicker = createElementPicker(view, getContext, () => app);

  /** Passes data to the app if the library has opened the app with new data. */
  function applyHandoffData(): void {
    const { stateKey, notify } = getContext();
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
    handlePreviewClose: exports.handlePreviewClose,
    download: exports.download,
    togglePicking: elementPicker.toggle,
    endPicking: elementPicker.end,
    handlePicked: elementPicker.handlePicked,

    handleModeChange(mode: SandboxMode): void {
      view.set({ mode });
      exports.finishPendingPng();
      elementPicker.check();
    },

    handleAppChange(api: CanvasExports | null): void {
      app = api;
      exports.finishPendingPng();
      elementPicker.check();
      applyHandoffData();
    },

    /** Listens for new data from the library. Returns a function that stops it. */
    listen(): () => void {
      // The library sends this event just before it opens the app in the canvas. The timeout
      // waits until the app is shown.
      return onPageEvent('tolva:canvas-hydrate-seq78', () => window.setTimeout(applyHandoffData));
    },
  };
}

/** Returns the session of the shown version. Another version gets a new session. */
export function usePanelSession(context: PanelContext): PanelSession {
  const latest = useRef(context);
  useLayoutEffect(() => {
    latest.current = context;
  });
  const { id } = context.artifact;
  const create = () => ({ id, session: createPanelSession(() => latest.current) });
  const [current, setCurrent] = useState(create);
  if (current.id !== id) setCurrent(create());
  const { session } = current;
  useEffect(() => session.listen(), [session]);
  return session;
}
