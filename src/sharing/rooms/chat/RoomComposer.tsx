/*
 * Lets the user write a room message, complete mentions, attach files and send. Text and files
 * live in draft stores keyed by room, while the cursor, the highlighted suggestion and the
 * dismissed position are local state. On each render the mention at the cursor is derived from
 * draft and caret, and the suggestions follow from it. Key presses go to the suggestions first and
 * reach sending only when there are none.
 */
import { ArrowUp, Paperclip } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import type { Room } from '../../../engine/records/roomTypes';
import { MAX_ROOM_MESSAGE_LENGTH } from '../../../engine/roomLimits';
import { useI18n } from '../../../i18n/I18nProvider';
import { uiLocale } from '../../../i18n/translate';
import { FilePicker } from '../../../shell/kit/FilePicker';
import { isComposingKey } from '../../../shell/kit/isComposingKey';
import { useDraft } from '../../../shell/kit/useDraft';
import { insertMention, mentionAtCursor } from '../mentions';
import { useRoomAction } from '../useRoomAction';
import { AddresseeHint } from './AddresseeHint';
import { DraftFileList } from './DraftFileList';
import { findMentions, type MentionSuggestion } from './findMentions';
import { focusRoomComposer } from './focusRoomComposer';
import { MentionList } from './MentionList';
import { addRoomDraftFiles, roomFiles } from './roomDraftFiles';
import { confirmArrived, roomTexts } from './roomDrafts';
import { sendRoomMessage } from './sendRoomMessage';
import './RoomComposer.css';

interface RoomComposerProps {
  room: Room;
  /** The budget is used up, so nothing can be sent. */
  blocked: boolean;
}

/** The text field of a room, with suggestions for mentions. */
export function RoomComposer({ room, blocked }: RoomComposerProps) {
  const { t } = useI18n();
  const field = useRef<HTMLTextAreaElement>(null);
  const listId = useId();
  const draft = useDraft(roomTexts, room.id);
  // Mirrors the cursor of the text field. It starts at the end of whatever draft the store already
  // holds.
  const [caret, setCaret] = useState(draft.length);
  // The index is stored with the query it was chosen for, so typing on resets the highlight
  // without an extra effect.
  const [choice, setChoice] = useState({ query: '', index: 0 });
  // The position at which Escape closed the suggestions, or null.
  const [closedAt, setClosedAt] = useState<string | null>(null);
  const [hasFocus, setHasFocus] = useState(false);
  const { isBusy, run } = useRoomAction();

  useEffect(focusRoomComposer, []);
  useEffect(() => confirmArrived(room), [room]);

  const mention = mentionAtCursor(draft, caret);
  // Combines cursor and text, so the suggestions stay closed only until either of them changes.
  const mentionPosition = `${caret} ${draft}`;
  const isMentioning = mention !== null && hasFocus && closedAt !== mentionPosition;
  const items = isMentioning ? findMentions(room, mention.query) : [];
  // A choice made for another query counts as 0. The minimum guards against a list that has
  // shrunk: index 2 with two items left becomes 1. An empty list can give -1, for which
  // `items[active]` is undefined.
  const active = mention?.query === choice.query ? Math.min(choice.index, items.length - 1) : 0;
  // Both the limit and the check for content use the trimmed length, so a draft of spaces can't be
  // sent by itself, though a file without text can.
  const { length } = draft.trim();
  const isTooLong = length > MAX_ROOM_MESSAGE_LENGTH;
  const files = useDraft(roomFiles, room.id);
  const isUploading = files.some(({ uploaded }) => !uploaded);
  const hasContent = length > 0 || files.length > 0;
  const canSend = !blocked && !isBusy && hasContent && !isUploading && !isTooLong;

  const send = () => {
    // Enter calls this directly, past the disabled state of the button, so the condition has to be
    // checked here as well.
    if (canSend) void run(() => sendRoomMessage(room));
  };
  // Replaces the text from code, after a suggestion or the hint's button, and puts the cursor at
  // the given offset.
  const changeDraft = (text: string, at: number) => {
    roomTexts.set(room.id, text);
    setCaret(at);
    // Waits for the next frame, when the field holds the new text. Set at once, the selection
    // would apply to the old text.
    requestAnimationFrame(() => {
      field.current?.focus();
      field.current?.setSelectionRange(at, at);
    });
  };
  const selectMention = ({ word }: MentionSuggestion) => {
    const next = insertMention(draft, caret, word);
    changeDraft(next.draft, next.caret);
  };
  const handleKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and the arrows belong to it and must neither send
    // nor select.
    if (isComposingKey(event.nativeEvent)) return;
    const { key } = event;
    const item = items[active];
    if (item && mention) {
      // Moving up is a step of one less than the length, which the remainder below wraps around:
      // with four items, 0 + 3 gives 3, the last one, and 3 + 3 gives 2.
      const step = { ArrowDown: 1, ArrowUp: items.length - 1 }[key];
      if (step) setChoice({ query: mention.query, index: (active + step) % items.length });
      else if (key === 'Escape') setClosedAt(mentionPosition);
      else if ((key === 'Enter' && !event.shiftKey) || key === 'Tab') selectMention(item);
      else return;
      // Reached only for keys that the suggestions have used. Tab thus doesn't leave the field,
      // and outer handlers don't act on the same Escape.
      event.preventDefault();
      event.stopPropagation();
    } else if (key === 'Enter' && !event.shiftKey) {
      // Keeps the line break out of the draft; Shift+Enter still inserts one.
      event.preventDefault();
      send();
    }
  };
  return (
    <form
      className="r20a-composer"
      onSubmit={(event) => {
        event.preventDefault();
        send();
      }}
    >
      {items.length > 0 && (
        <MentionList id={listId} items={items} active={active} onSelect={selectMention} />
      )}
      {blocked ? (
        <p role="status">
          {t('Отправить можно будет, когда поднимут лимит или вы продолжите на своей модели.')}
        </p>
      ) : (
        <AddresseeHint
          room={room}
          draft={draft}
          onAsk={(mention) => changeDraft(mention + draft, mention.length)}
        />
      )}
      {isTooLong && (
        <p role="status">
          {t('Слишком длинное сообщение: {value0} из {value1} символов.', {
            value0: length.toLocaleString(uiLocale()),
            value1: MAX_ROOM_MESSAGE_LENGTH.toLocaleString(uiLocale()),
          })}
        </p>
      )}
      <DraftFileList roomId={room.id} />
      <div className="r20a-composer__field">
        <FilePicker
          accept=""
          variant="ghost"
          size="icon"
          aria-label={t('Прикрепить файл')}
          title={t('Прикрепить файл')}
          onFile={(file) => addRoomDraftFiles(room.id, [file])}
        >
          <Paperclip aria-hidden="true" />
        </FilePicker>
        <textarea
          ref={field}
          rows={1}
          value={draft}
          placeholder={t('r20a.composer_ph')}
          aria-label={t('r20a.composer_ph')}
          aria-controls={items.length > 0 ? listId : undefined}
          aria-activedescendant={items.length > 0 ? `${listId}-${active}` : undefined}
          data-r20a-input=""
          onChange={({ target }) => {
            // Updated along with the text, so that the mention is looked up in a draft and caret
            // that belong together.
            setCaret(target.selectionStart);
            roomTexts.set(room.id, target.value);
          }}
          onSelect={({ currentTarget }) => setCaret(currentTarget.selectionStart)}
          onFocus={() => setHasFocus(true)}
          onBlur={() => setHasFocus(false)}
          onKeyDown={handleKeyDown}
        />
        <button
          type="submit"
          aria-label={t('r20a.send')}
          title={t('r20a.send')}
          disabled={!canSend}
          data-r20a-send=""
        >
          <ArrowUp aria-hidden="true" />
        </button>
      </div>
    </form>
  );
}
