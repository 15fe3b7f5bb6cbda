import { createContext, useContext, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Screen } from '../../shell/screens/Screen';
import type { CanvasOpenRequest } from '../canvas/artifacts';
import '../canvas/OpenInCanvasButton.css';

/** The room in which the pages stand, for whoever may put them behind a link; null for others. */
export const RoomToShareFrom = createContext<string | null>(null);

/** In a chat the canvas offers it; a room has none. */
export function ShareRoomPageButton(page: CanvasOpenRequest) {
  const { t } = useI18n();
  const roomId = useContext(RoomToShareFrom);
  const [isOpen, setIsOpen] = useState(false);
  if (!roomId) return null;
  const close = () => setIsOpen(false);
  return (
    <>
      <button
        type="button"
        className="canvas-open-seq70"
        aria-label={t('Поделиться страницей')}
        onClick={() => setIsOpen(true)}
      >
        {t('Поделиться')}
      </button>
      {isOpen && (
        <Screen
          name="ShareRoomPage"
          as="window"
          onClose={close}
          props={{ roomId, page, onClose: close }}
        />
      )}
    </>
  );
}
