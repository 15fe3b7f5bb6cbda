/*
 * Renders the free trial chat of a listing: a counter, the message log, an announcement for screen
 * readers, an error notice, and either the text field or an offer to save the chat. useDemo holds
 * the conversation, and DemoChat hands the same demo object to the parts that show or change it,
 * so they stay in step. Whether a workspace exists decides if the user can act at once or is sent
 * to the login first, with the step to resume. Closing and requesting access are left to the
 * parent through callbacks.
 */
import { ArrowUp } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { getAnnouncementText } from '../../content/markdown/text/getAnnouncementText';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { useAction } from '../../shell/kit/useAction';
import type { Workspace } from '../../shell/screens/useWorkspace';
import { SharingNotice } from '../SharingNotice';
import { resumeAfterLogin } from './afterLogin';
import { DemoLog } from './DemoLog';
import { claimDemos } from './demoClaims';
import { ErrorNotice, getErrorCode } from './ErrorNotice';
import type { Listing } from './listing';
import { type Demo, useDemo } from './useDemo';
import { useOptionalWorkspace } from './useOptionalWorkspace';
import './DemoChat.css';

interface DemoChatProps {
  listing: Listing;
  onRequestAccess: () => void;
  /**
   * Called when the user folds the chat, and also after the chat was saved.
   */
  onClose: () => void;
}

/** A short free conversation with the bot of a listing. */
export function DemoChat({ listing, onRequestAccess, onClose }: DemoChatProps) {
  const { t } = useI18n();
  const demo = useDemo(listing);
  const { isOpen, left, maxMessages, error } = demo;
  // An error counts as a failed demo only while the demo is not open. An error in an open demo
  // leaves the counter and the text field in place.
  const hasFailed = !isOpen && error !== null;
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!box.current) return;
    // Keeps the text field in view when a new answer moves it down.
    const growth = new ResizeObserver(([entry]) =>
      entry?.target.lastElementChild?.scrollIntoView({ block: 'nearest' }),
    );
    // An observer also reports the first size, so the end of the box is scrolled into view once on
    // opening. The callback looks up the last child each time, because that is the text field at
    // first and the save section once no messages are left.
    growth.observe(box.current);
    return () => growth.disconnect();
  }, []);
  // The save section needs left to be 0 and the text field needs it to be above 0, so they never
  // appear together. A failed demo with messages left shows neither, just the error notice.
  return (
    <div ref={box} className="r19-demo" data-r19-demo="">
      <header className="r19-demo__bar">
        <span data-r19-demo-counter="" role="status">
          {hasFailed
            ? t('Демо недоступно')
            : t('{value0} из {value1} бесплатных сообщений', { value0: left, value1: maxMessages })}
        </span>
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t('Свернуть')}
        </Button>
      </header>
      <DemoLog demo={demo} title={listing.title} />
      <DemoAnnouncer demo={demo} />
      <DemoError demo={demo} slug={listing.slug} onRequestAccess={onRequestAccess} />
      {left === 0 && <SaveDemoChat slug={listing.slug} onKept={onClose} />}
      {left > 0 && !hasFailed && <DemoComposer demo={demo} />}
    </div>
  );
}

/**
 * Announces complete answers to screen readers. The message log is not a live region, because it
 * would repeat an answer with each streamed word.
 */
function DemoAnnouncer({ demo: { messages, isSending } }: { demo: Demo }) {
  const last = messages.at(-1);
  // While isSending is true the paragraph stays empty, so the whole answer arrives in the live
  // region as one change. In an empty log, last is undefined and nothing is announced.
  const isFinished = last?.role === 'bot' && !isSending;
  return (
    <p className="visually-hidden" aria-live="polite">
      {isFinished && getAnnouncementText(`${last.text}\n${last.card?.title ?? ''}`)}
    </p>
  );
}

interface DemoErrorProps {
  demo: Demo;
  slug: string;
  onRequestAccess: () => void;
}

/**
 * Shows the error text and at most one button, since the three conditions exclude each other. For
 * example, ERR_DEMO_TURNS_EXCEEDED has the action sign_in: a signed-in user gets the access
 * request, anyone else gets the login. Actions without a button here, such as paused or fallback,
 * leave just the text.
 */
function DemoError({ demo, slug, onRequestAccess }: DemoErrorProps) {
  const { t } = useI18n();
  const isSignedIn = useOptionalWorkspace() !== null;
  const { error, isCooling, clearError } = demo;
  if (!error) return null;
  const { action } = error;
  // If the user has to sign in first, the error text already says so, and a button is not needed.
  const canRequestAccess = action === 'request_access' || (action === 'sign_in' && isSignedIn);
  return (
    <SharingNotice tone="error" testId={error.code}>
      <p>{error.text}</p>
      {canRequestAccess && (
        <Button size="sm" onClick={onRequestAccess}>
          {t('Запросить доступ')}
        </Button>
      )}
      {action === 'retry' && (
        <Button size="sm" disabled={isCooling} onClick={clearError}>
          {t('Повторить')}
        </Button>
      )}
      {action === 'sign_in' && !isSignedIn && (
        <Button
          size="sm"
          onClick={() => resumeAfterLogin({ view: 'bot', slug, action: 'request' })}
        >
          {t('Войти по почте')}
        </Button>
      )}
    </SharingNotice>
  );
}

function DemoComposer({ demo }: { demo: Demo }) {
  const { t } = useI18n();
  const { isOpen, isSending, isCooling, draft, setDraft, send } = demo;
  const isDisabled = !isOpen || isSending || isCooling;
  const field = useRef<HTMLInputElement>(null);
  // A disabled field loses the focus. This restores it for the next question.
  const wasSending = useRef(false);
  // The ref holds isSending from the previous run, so it must be read before it is overwritten.
  // When sending changes from true to false and the field is enabled again, the focus returns
  // before the browser paints. On the first render the ref is false, so opening the chat does not
  // take the focus.
  useLayoutEffect(() => {
    if (wasSending.current && !isDisabled) field.current?.focus({ preventScroll: true });
    wasSending.current = isSending;
  }, [isSending, isDisabled]);
  return (
    <form
      className="r19-demo__composer"
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and load a new page.
        event.preventDefault();
        void send(draft);
      }}
    >
      <input
        ref={field}
        className="text-input"
        value={draft}
        maxLength={10_000}
        placeholder={t('Опишите задачу…')}
        aria-label={t('Сообщение боту')}
        autoComplete="off"
        enterKeyHint="send"
        disabled={isDisabled}
        onChange={({ target }) => setDraft(target.value)}
      />
      <IconButton
        type="submit"
        variant="primary"
        label={t('r20a.send')}
        disabled={isDisabled || !draft.trim()}
      >
        <ArrowUp aria-hidden="true" />
      </IconButton>
    </form>
  );
}

/** Shown when the free messages are used up. Saves the chat in the user's account. */
function SaveDemoChat({ slug, onKept }: { slug: string; onKept: () => void }) {
  const { t } = useI18n();
  const account = useOptionalWorkspace();
  const { run, running, error } = useAction(getErrorCode);
  // The workspace is a parameter because the button that calls this exists only when account is
  // set, so the engine is known to be present.
  const save = async ({ engine }: Workspace) => {
    // onKept closes the chat, so it must wait for a successful claim. After a failure the section
    // stays, with room for the error and another try.
    if (await run('keep', () => claimDemos(engine))) onKept();
  };
  // Without an account nothing is claimed here. The button starts the login with the action
  // 'claim', whereas the error notice above uses 'request'.
  return (
    <section className="r19-demo__keep" data-r19-demo-claim="">
      {!account && <strong>{t('Войти по почте и сохранить эти 3 сообщения')}</strong>}
      <p>{t('Чат перейдёт в ваш аккаунт, а бот останется в вашем списке.')}</p>
      <ErrorNotice code={error} />
      {account ? (
        <Button variant="primary" disabled={running !== null} onClick={() => save(account)}>
          {t('Сохранить чат')}
        </Button>
      ) : (
        <Button
          variant="primary"
          onClick={() => resumeAfterLogin({ view: 'bot', slug, action: 'claim' })}
        >
          {t('Войти по почте и сохранить чат')}
        </Button>
      )}
    </section>
  );
}
