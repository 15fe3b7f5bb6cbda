/*
 * Edits a sent question in place and sends it again. The field starts with a stored draft or with
 * the message's text without file markers; each change is stored at once, and submitting puts the
 * markers back before it calls onSubmit. The draft is removed on cancel and after a successful
 * send, but not when sending fails or another thread opens. The form also follows the engine, to
 * close on a thread change and to warn that resending ends an open request further down.
 */
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { focusComposer } from '../../../composer';
import { tabStorage } from '../../../engine/deviceStorage';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { mediaMatches } from '../../../shell/device/probe';
import { Button } from '../../../shell/kit/Button';
import { isComposingKey } from '../../../shell/kit/isComposingKey';
import { reveal } from '../../../shell/kit/reveal';
import { useStore } from '../../../shell/kit/useStore';
import { useChat } from '../../ChatParts';
import { hasOpenRequest } from '../../cards/hasOpenRequest';
import { removeFileMarkers, restoreFileMarkers } from './fileMarkers';
import './EditResendForm.css';

const getStorageKey = (messageId: string) => `tolva.message-edit.${messageId}`;

/**
 * Returns the unsent text of a message's edit form. It survives a change of the thread and a
 * reload.
 */
const readEditDraft = (messageId: string) => tabStorage.read(getStorageKey(messageId));

const saveEditDraft = (messageId: string, text: string) =>
  tabStorage.write(getStorageKey(messageId), text);

const removeEditDraft = (messageId: string) => tabStorage.remove(getStorageKey(messageId));

export interface EditResendFormProps {
  message: Message;
  busy: boolean;
  onCancel: () => void;
  /**
   * Resolves to true if the message was sent. False and a rejection have the same effect: the form
   * stays open with its text.
   */
  onSubmit: (text: string) => Promise<boolean>;
}

/**
 * Closes the form when another thread is opened. An invisible open form would disable the message
 * tools there.
 */
function useCloseOnThreadChange(close: () => void): void {
  const { engine } = useChat();
  // Keeps the latest callback, so that the subscription below need not be renewed when the parent
  // passes a new function.
  const latest = useRef(close);
  useEffect(() => {
    latest.current = close;
  });
  useEffect(() => {
    // The thread at the time of subscribing. The engine also reports other changes, so each one is
    // compared with this id. Closing here calls onCancel directly and therefore keeps the draft.
    const threadId = engine.get().selection?.threadId;
    return engine.subscribe(() => {
      if (engine.get().selection?.threadId !== threadId) latest.current();
    });
  }, [engine]);
}

/**
 * The edit button is hidden while the form is open, so it gets the focus only after the next
 * render.
 */
function focusEditButton(messageId: string): void {
  const button = `[data-message-tools-seq65="${messageId}"] [data-edit-seq65-open]`;
  setTimeout(() => document.querySelector<HTMLElement>(button)?.focus({ preventScroll: true }));
}

export function EditResendForm({ message, busy, onCancel, onSubmit }: EditResendFormProps) {
  const { t } = useI18n();
  const { engine, feed } = useChat();
  const endsRequest = useStore(engine, ({ selectedMessages }) => {
    // Only messages after the edited one count. If it is at index 0 of two messages, only the one
    // at index 1 is checked.
    const place = selectedMessages.findIndex(({ id }) => id === message.id);
    return selectedMessages.slice(place + 1).some(hasOpenRequest);
  });
  const field = useRef<HTMLTextAreaElement>(null);
  // Read once, when the form mounts. The ?? falls back to the message only if there is no draft,
  // so a draft that is an empty string still wins.
  const [text, setText] = useState(
    () => readEditDraft(message.id) ?? removeFileMarkers(message.text),
  );
  const [isSending, setIsSending] = useState(false);
  const cannotSend = isSending || busy || text.trim() === '';
  useCloseOnThreadChange(onCancel);
  // The return value of holdStill becomes the cleanup of the effect, so it ends together with the
  // form.
  useLayoutEffect(() => feed.holdStill(), [feed]);

  useLayoutEffect(() => {
    // Puts the caret behind the last character, so that typing continues the text.
    const end = field.current?.value.length ?? 0;
    field.current?.focus({ preventScroll: true });
    field.current?.setSelectionRange(end, end);
    reveal(field.current);
    // The browser keeps what is below the form in place, which moves a growing message up.
    let frame = requestAnimationFrame(() => {
      // Reveals the field again two frames later. The variable is reused for the inner request, so
      // the cleanup cancels whichever of the two is still pending.
      frame = requestAnimationFrame(() => reveal(field.current));
    });
    return () => cancelAnimationFrame(frame);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new `text` can need another height
  useLayoutEffect(() => {
    if (!field.current || globalThis.CSS?.supports?.('field-sizing', 'content')) return;
    // scrollHeight is never smaller than the element's own height. Without the reset to 0 the
    // field could grow with the text but not shrink after a deletion.
    field.current.style.height = '0';
    field.current.style.height = `${field.current.scrollHeight}px`;
  }, [text]);

  const updateText = (next: string) => {
    setText(next);
    saveEditDraft(message.id, next);
  };
  // Shared by cancelling and by a successful send, the two cases in which the draft is no longer
  // needed.
  const close = () => {
    removeEditDraft(message.id);
    onCancel();
  };
  const cancel = () => {
    close();
    focusEditButton(message.id);
  };
  const submit = async () => {
    // The Enter key does not pass through the button, so its disabled state alone would not stop a
    // second or an empty send.
    if (cannotSend) return;
    setIsSending(true);
    // The markers come from the original message: 'Read only page 2' is sent with the marker of
    // report.pdf after it. A rejected promise becomes false, so the lines below run in each case
    // and the form does not stay locked.
    const isSent = await onSubmit(restoreFileMarkers(message.text, text)).catch(() => false);
    setIsSending(false);
    if (!isSent) return;
    close();
    // On phones, the focus would open the keyboard over the new answer.
    if (!mediaMatches('(pointer: coarse)')) focusComposer();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, shiftKey, nativeEvent } = event;
    // Comes first, because Enter and Escape belong to the input method while characters are being
    // composed.
    if (isComposingKey(nativeEvent)) return;
    if (key === 'Escape') {
      event.preventDefault();
      // Keeps handlers further up from reacting to the same Escape.
      event.stopPropagation();
      cancel();
    } else if (key === 'Enter' && !shiftKey) {
      event.preventDefault();
      void submit();
    }
  };

  return (
    <div className="edit-seq65" data-edit-seq65={message.id} data-find590-skip>
      <textarea
        ref={field}
        rows={1}
        value={text}
        readOnly={isSending}
        aria-label={t('Изменить и отправить снова')}
        onChange={(event) => updateText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {endsRequest && (
        <p className="edit-seq65__note" role="status">
          {t('Ниже бот ждёт вашего ответа. Если отправить снова, он снимет свой запрос.')}
        </p>
      )}
      <div className="edit-seq65__actions">
        <Button variant="ghost" size="sm" onClick={cancel}>
          {t('Отмена')}
        </Button>
        <Button size="sm" data-edit-send-seq65="" disabled={cannotSend} onClick={submit}>
          {t('Отправить снова')}
        </Button>
      </div>
    </div>
  );
}
