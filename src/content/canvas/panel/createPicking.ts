import type { Store } from '../../../engine/store';
import { translate } from '../../../i18n/translate';
import type { CanvasExports } from '../../sandbox/types';
import { hasLiveScript } from '../artifacts';
import { uncoverChat } from './chatActions';
import type { PanelFacts, PanelView } from './panelFacts';

/** Lets the user point at an element of the page that the next message is about. */
export function createPicking(
  view: Store<PanelView>,
  read: () => PanelFacts,
  getApp: () => CanvasExports | null,
) {
  const end = () => view.set({ isPicking: false });

  /** Ends the picking where it cannot work. */
  function check(): void {
    const { isPicking, mode } = view.get();
    if (!isPicking) return;
    if (mode === 'fallback') {
      view.set({ isPicking: false, isPickable: false });
      read().notify(
        translate('Выбор элемента работает в живом режиме песочницы — сейчас он недоступен'),
      );
    } else if (getApp()?.caps.includes('pick-mode') === false) {
      end();
      read().notify(translate('Выбор элемента появится с обновлением песочницы'));
    }
  }

  return {
    check,
    end,

    /** A script may end the picking, but only the user begins it. */
    toggle(isByUser: boolean): void {
      const { artifact, showPreview } = read();
      if (view.get().isPicking) end();
      else if (isByUser && artifact.kind === 'html') {
        showPreview();
        // A still page comes into the sandbox only now, whatever an earlier attempt ended with.
        if (!hasLiveScript(artifact.code) && !getApp()) view.set({ mode: 'connecting' });
        view.set({ isPicking: true, isPickable: true });
        check();
      }
    },

    hearPicked(): void {
      const facts = read();
      end();
      facts.notify(translate('Элемент выбран — напишите в чат, что в нём изменить'));
      uncoverChat(facts);
    },
  };
}
