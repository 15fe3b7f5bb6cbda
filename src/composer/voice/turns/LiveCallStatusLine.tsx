/*
 * Shows one status for a live call and one button, which sends the last phrase to the chat or,
 * after a failure, tries again. The store of phrases holds the state of the sending, useBotWork
 * adds what the bot does in the thread, and callStatus picks from all this what is shown.
 */
import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { CallStatusProps } from '../callTypes';
import { callStatus } from './callStatus';
import { createHeardPhrases } from './createHeardPhrases';
import { useBotWork } from './useBotWork';
import './turns.css';

/** What a live call does, and the way of the last phrase into the chat. */
export function LiveCallStatusLine({ target, heard, phrase }: CallStatusProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The initializer runs once, so the store outlives each render; a new one per render would lose
  // the state of a sending.
  const [phrases] = useState(() => createHeardPhrases(engine, target));
  const { send, hasReplied } = useStore(phrases, (state) => state);
  const work = useBotWork(target.threadId);
  useEffect(() => phrases.follow(), [phrases]);

  // The status is built from the heard words, while the button below sends the phrase, so the two
  // can differ.
  const { kind, text } = callStatus({ heard, send, hasReplied, ...work });
  const isSending = send.phase === 'sending';
  // Asked for this very phrase, since a confirmation disables the button and must not block a
  // different phrase.
  const isConfirmed = phrases.isConfirmed(phrase);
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
