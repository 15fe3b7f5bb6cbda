import type { Store } from '../../../engine/store';
import { translate } from '../../../i18n/translate';
import type { CanvasExports } from '../../sandbox/sandboxTypes';
import { hasLiveScript } from '../artifacts';
import { revealComposer } from './chatActions';
import type { PanelContext, PanelView } from './panelContext';

/**
 * Controls the pick mode, in which the user selects an element of the page for the next message.
 */
export function createElementPicker(
  view: Store<PanelView>,
  getContext: () => PanelContext,
  getApp: () => CanvasExports | null,
) {
  const end = () => view.set({ isPicking: false });

  /**
   * Ends the pick mode, in which the user selects an element, if the sandbox does not support it.
   */
  function check(): void {
    const { isPicking, mode } = view.get();
    if (!isPicking) return;
    if (mode === 'fallback') {
      view.set({ isPicking: false, isPickable: false });
      getContext().notify(
        translate('Выбор элемента работает в живом режиме песочницы — сейчас он недоступен'),
      );
    } else if (getApp()?.caps.includes('pick-mode') === false) {
      end();
      getContext().notify(translate('Выбор элемента появится с обновлением песочницы'));
    }
  }

  return {
    check,
    end,

    /** Scripts may end the pick mode, but only the user can start it. */
    toggle(isUserAction: boolean): void {
      const { artifact, showPreview } = getContext();
      if (view.get().isPicking) end();
      else if (isUserAction && artifact.kind === 'html') {
        showPreview();
        // A static page is loaded in the sandbox only while the user picks an element. The result
        // of an earlier attempt to load it no longer counts.
        if (!hasLiveScript(artifact.code) && !getApp()) view.set({ mode: 'connecting' });
        view.set({ isPicking: true, isPickable: true });
        check();
      }
    },

    handlePicked(): void {
      const context = getContext();
      end();
      context.notify(translate('Элемент выбран — напишите в чат, что в нём изменить'));
      revealComposer(context);
    },
  };
}
