import { ArrowUp, Square } from 'lucide-react';
import { useI18n } from '../i18n/I18nProvider';
import { preventFocusLoss } from '../shell/kit/preventFocusLoss';
import { Spinner } from '../shell/kit/Spinner';
import { useJustChanged } from '../shell/kit/useJustChanged';
import { useStore } from '../shell/kit/useStore';
import { isUploading } from './composerState';
import { isSendAllowed } from './sendRules';
import type { ComposerParts, SendGate } from './types';

const hasText = /\S/;

/**
 * Sends the message. While the bot works and the field is empty, the button stops the bot
 * instead.
 */
export function SendButton({ parts, gate }: { parts: ComposerParts; gate: SendGate }) {
  const { t } = useI18n();
  const { engine, outbox, composer } = parts;
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const isBusy = useStore(engine, (state) => state.busy);
  const isSending = useStore(engine, (state) => state.sending);
  const isOffline = useStore(outbox, (state) => state.offline);
  const hasContent = useStore(
    composer,
    ({ drafts, files }) => hasText.test(drafts[threadId] ?? '') || Boolean(files[threadId]?.length),
  );
  const hasUpload = useStore(composer, (state) => isUploading(state, threadId));

  const isStop = isBusy && !isSending && !hasContent && !isOffline && threadId !== '';
  // A double click on "Send" must not stop the answer.
  const isNewStop = useJustChanged(isStop);

  if (isStop) {
    return (
      <button
        type="button"
        className="composer-send composer-send--stop586"
        data-new={isNewStop}
        aria-label={t('Остановить ответ')}
        title={t('Остановить ответ')}
        onMouseDown={preventFocusLoss}
        onClick={engine.stopTurn586}
      >
        <Square aria-hidden="true" />
      </button>
    );
  }
  const isAllowed =
    threadId !== '' && isSendAllowed({ ...gate, hasContent, isOffline, isUploading: hasUpload });
  return (
    <button
      type="submit"
      className={`composer-send${hasContent ? ' has-content586' : ''}`}
      aria-label={t('Отправить сообщение')}
      title={isAllowed ? undefined : t('Напишите сообщение или прикрепите файл, чтобы отправить.')}
      disabled={!isAllowed}
      // A disabled button gets no other event of a press, such as the second one of a double click.
      onPointerDown={isAllowed ? undefined : preventFocusLoss}
      onMouseDown={preventFocusLoss}
    >
      {isSending && !isOffline && !hasContent ? <Spinner /> : <ArrowUp aria-hidden="true" />}
    </button>
  );
}
