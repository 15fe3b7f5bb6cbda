import { type CanvasAction, canvasChoiceText } from '../../../content/sandbox/chatTexts';
import { hearAll, tell } from '../../../engine/pageEvents';
import { asRecord, asSentText } from '../../../engine/records/coerce';
import { currentLanguage } from '../../../i18n/translate';
import { findRoom } from '../roomsStore';
import { focusRoomField } from './focusRoomField';
import { readDraft, writeDraft } from './roomDrafts';

/**
 * Puts into the text field what the pages of a room have to say to their bot. In a chat it goes out at
 * once; here others read it too, so whoever has pressed something there sends it.
 */
export function hearPages(roomId: string): () => void {
  const put = (kind: 'action' | 'heal', text: string) => {
    tell('tolva:canvas-sent-seq77', { ok: false, kind });
    if (!text) return;
    const draft = readDraft(roomId).trimEnd();
    const [bot, ...others] = findRoom(roomId)?.bots ?? [];
    const asked = bot && others.length === 0 ? `${bot.handle} ` : '';
    writeDraft(roomId, draft ? `${draft}\n\n${text}` : asked + text);
    focusRoomField();
  };
  return hearAll({
    'tolva:canvas-action-seq77': (detail) => {
      const isChoice = asSentText(asRecord(detail).label) !== '';
      put('action', isChoice ? canvasChoiceText(detail as CanvasAction, currentLanguage()) : '');
    },
    'tolva:canvas-heal-seq77': (detail) => put('heal', asSentText(asRecord(detail).text)),
  });
}
