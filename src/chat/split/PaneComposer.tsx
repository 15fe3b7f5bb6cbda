/*
 * Draws the message field of a split pane. Draft and send status live in stores outside the
 * component, keyed by thread id, so they don't depend on this pane staying mounted. Typing writes
 * to `paneTexts`, and both Enter and the button go through `send`, whose progress comes back
 * through `paneSends`.
 */
import { ArrowUp } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { getEnterAction } from '../../composer/enterAction';
import { useI18n } from '../../i18n/I18nProvider';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { useDraft } from '../../shell/kit/useDraft';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { confirmArrived, paneSends, paneTexts, sendPaneDraft } from './paneDrafts';
import type { SplitTarget } from './splitTargets';
import '../../composer/ComposerForm.css';

interface PaneComposerProps {
  target: SplitTarget;
  onSend: () => void;
}

export function PaneComposer({ target, onSend }: PaneComposerProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { threadId } = target;
  const draft = useDraft(paneTexts, threadId);
  const sending = useStore(paneSends, (all) => all[threadId]);
  const messages = useStore(engine, ({ threadsSeq70 }) => threadsSeq70[threadId]);
  // Runs again whenever the thread's messages change, so that a pending send can be matched with
  // what has arrived. `messages` may be undefined for a thread that has no entry yet.
  useEffect(() => confirmArrived(threadId, messages), [threadId, messages]);
  // A ref is enough, since only the key handler reads it and a change needs no new render.
  const isComposing = useRef(false);
  const isEmpty = draft.trim() === '';
  const label = t('Напишите в этот чат…');

  const send = () => {
    onSend();
    // The promise is not awaited; the spinner and the error line follow the status in `paneSends`
    // instead.
    void sendPaneDraft(engine, target);
  };
  return (
    <form
      className="split-pane-seq70__composer"
      data-pinned=""
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        send();
      }}
    >
      {sending === 'failed' && <FormError>{t('Не отправилось. Попробуйте ещё раз.')}</FormError>}
      <div className="composer">
        <textarea
          rows={2}
          aria-label={label}
          placeholder={label}
          value={draft}
          onChange={(event) => paneTexts.set(threadId, event.target.value)}
          onCompositionStart={() => {
            isComposing.current = true;
          }}
          onCompositionEnd={() => {
            isComposing.current = false;
          }}
          onKeyDown={(event) => {
            // During composition, as with Japanese input, Enter may just confirm a word, so the
            // decision needs to know about it.
            const state = {
              isEmpty,
              isComposing: isComposing.current,
              sendsWithModifier: false,
            };
            const action = getEnterAction(event, state);
            // 'leave' hands the key to the browser, so ordinary typing goes on. Any other action
            // suppresses the default, even if nothing is sent.
            if (action === 'leave') return;
            event.preventDefault();
            if (action === 'send') send();
          }}
        />
        <button
          type="submit"
          className="composer-send"
          aria-label={t('Отправить в этот чат')}
          title={t('Отправить в этот чат')}
          disabled={isEmpty || sending === 'running'}
        >
          {sending === 'running' ? <Spinner /> : <ArrowUp aria-hidden="true" />}
        </button>
      </div>
    </form>
  );
}
