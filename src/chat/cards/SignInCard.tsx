/*
 * Asks the user to sign in to a service and reports the result to the bot. The user can confirm,
 * cancel, open the screen or hand over a saved login. act sends these answers and reloads the
 * thread each time, while toggleList loads the saved logins when the list is opened. Both report
 * errors through the same useAction state, and the card shows its final state once either the
 * message or a local result says that it ended.
 */
import { LogIn } from 'lucide-react';
import { useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import {
  getSignInSavedLogins,
  type SavedChoice,
  signInCardAction,
} from '../../engine/endpoints/cards';
import { failureText, requireValue } from '../../engine/errorTexts';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardButton, CardError, CardFrame, CardState } from './CardFrame';
import { SavedItemList } from './SavedItemList';
import { getSignInOutcome } from './secretRules';

export interface SignInCardProps {
  message: Message;
}

export function SignInCard({ message }: SignInCardProps) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  // Null means that the logins are not loaded, which the open list shows as a spinner.
  const [logins, setLogins] = useState<SavedChoice[] | null>(null);
  const [isListOpen, setIsListOpen] = useState(false);
  const { running, run, error, setError } = useAction();
  // Remembers an accepted answer, so that the card can close without waiting for the reloaded
  // message.
  const [finished, setFinished] = useState<'done' | 'cancel' | null>(null);
  const isBusy = running !== null;
  const frame = useFocusAfterBusy(isBusy);
  const { id, signIn } = message;
  if (!signIn || !botId) return null;

  const act = async (action: 'use-login' | 'done' | 'cancel', loginId?: string) => {
    if (!threadId) return;
    // The login id is sent only when there is one, so "done" and "cancel" go out with no extra
    // fields.
    const fields = loginId ? { loginId } : {};
    // For a saved login the running name is its id, not "use-login". SavedItemList compares it
    // with the entry ids to show which one is pressed.
    await run(loginId ?? action, async () => {
      try {
        requireValue(await signInCardAction(engine.api, botId, id, action, threadId, fields));
        // Handing over a login does not end the request, so the card stays open for the user to
        // confirm or cancel.
        if (action !== 'use-login') setFinished(action);
      } finally {
        // Runs after a failure too, so the card catches up if the request changed elsewhere. It is
        // awaited inside the action, which therefore lasts until the reload ends.
        await engine.loadThread(botId, threadId);
      }
    });
  };

  const toggleList = async () => {
    setIsListOpen(!isListOpen);
    // isListOpen still holds the value from before the press. True means that the list is being
    // closed, so nothing is loaded.
    if (isListOpen || !threadId) return;
    // Drops the logins of an earlier opening, so the spinner shows while a fresh list loads.
    setLogins(null);
    setError(null);
    const found = await offlineAsFailure(getSignInSavedLogins(engine.api, botId, id, threadId));
    if (found.ok) return setLogins(found.value);
    // Closes the list again, because logins is still null and an open list would keep its spinner.
    setIsListOpen(false);
    setError(failureText(found));
  };

  // Lays the local result over the message. If finished is "done", the rule sees done: true even
  // while signIn lacks it. If finished is null, both spreads add nothing.
  const end = getSignInOutcome({
    ...signIn,
    ...(finished === 'done' && { done: true }),
    ...(finished === 'cancel' && { cancelled: true }),
  });
  const getButtonProps = (action: 'done' | 'cancel') => ({
    disabled: isBusy,
    isPressed: running === action,
    onClick: () => act(action),
  });

  return (
    <CardFrame
      ref={frame}
      icon={LogIn}
      heading={signIn.title || t('Нужен вход в сервис')}
      text={signIn.instruction || t('Войдите в рабочем окне, затем подтвердите результат здесь.')}
      className="interactive-card"
      aria-busy={isBusy}
    >
      {end ? (
        <CardState tone={end.isDone ? 'success' : 'muted'}>{end.text}</CardState>
      ) : (
        <>
          <SavedItemList
            name={t('Сохранённые логины')}
            emptyText={t('Подходящих сохранённых логинов нет.')}
            items={logins}
            isOpen={isListOpen}
            running={running}
            onToggle={toggleList}
            onUse={(loginId) => act('use-login', loginId)}
          />
          <div className="server-card__actions">
            <CardButton variant="primary" {...getButtonProps('done')}>
              {t('Готово')}
            </CardButton>
            <CardButton variant="ghost" {...getButtonProps('cancel')}>
              {t('Отменить')}
            </CardButton>
            <Button data-signin-open-screen="" onClick={callbacks.onShowScreen}>
              {t('Открыть экран')}
            </Button>
          </div>
        </>
      )}
      <CardError>{end ? null : error}</CardError>
    </CardFrame>
  );
}
