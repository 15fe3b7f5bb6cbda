/*
 * Joins three sources into one status line: the words heard in the call, the progress of the
 * phrase sender and the activity of the bot. The sender's phase also picks the button: after an
 * error it offers a retry in place of sending, otherwise it sends the current phrase.
 */
import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { CallStatusProps } from '../callTypes';
import { getCallStatus } from './callStatus';
import { createPhraseSender } from './createPhraseSender';
import { useBotActivity } from './useBotActivity';
import './turns.css';

/** The status of a live call, and the button that sends the last phrase to the chat. */
export function LiveCallStatusLine({ target, heard, phrase }: CallStatusProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The initializer runs once per mount, so the sender and what it remembers outlast renders. A
  // changed target does not reach it without a new mount.
  const [phrases] = useState(() => createPhraseSender(engine, target));
  const { send, hasReplied } = useStore(phrases, (state) => state);
  const botActivity = useBotActivity(target.threadId);
  // What watchReplies returns serves as the effect's cleanup, so the watching ends with the
  // component.
  useEffect(() => phrases.watchReplies(), [phrases]);

  const { kind, text } = getCallStatus({ heard, send, hasReplied, ...botActivity });
  const isSending = send.phase === 'sending';
  // Asked about the phrase now on offer, while `send` tells of a delivery that may concern an
  // earlier one. A new phrase can thus be sent although the phase still stands at the last result.
  const isConfirmed = useStore(engine, () => phrases.isConfirmed(phrase));
  return (
    <div className="r19k-live-status" data-r19k-live-status={kind} aria-live="polite">
      <span className={`r19k-live-status__dot is-${kind}`} aria-hidden="true" />
      <span className="r19k-live-status__text" data-r19k-status-text="">
        {text}
      </span>
      {kind === 'sent' && <Check aria-hidden="true" data-r19k-confirmed="" />}
      {send.phase === 'error' ? (
        <Button
          size="sm"
          className="r19k-send-chat is-error"
          data-r19k-send-retry=""
          onClick={phrases.retry}
        >
          {t('Повторить')}
        </Button>
      ) : (
        <Button
          size="sm"
          className="r19k-send-chat"
          data-r19k-send-chat=""
          disabled={!phrase.trim() || isSending || isConfirmed}
          title={t('Отправить в этот чат')}
          onClick={() => phrases.send(phrase)}
        >
          {isSending && <Spinner />}
          {isConfirmed ? t('Подтверждено сервером ✓') : t('Отправить в этот чат')}
        </Button>
      )}
    </div>
  );
}
