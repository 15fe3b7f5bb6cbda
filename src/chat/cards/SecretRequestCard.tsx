/*
 * Shows a bot's request for a secret and lets the user enter a value, pick a saved one or put the
 * request off. SecretRequestCard takes the bot and the thread from the store, and SecretCard draws
 * one of four states: ended, unsupported, stored but not yet reported to the bot, or open for
 * entry. All buttons and forms call act from useSecretCard, whose running, outcome and error
 * values come back to drive the card.
 */
import { KeyRound } from 'lucide-react';
import type { Message, SecretRequest } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardButton, CardError, CardFrame, CardState } from './CardFrame';
import { SavedSecrets } from './SavedSecrets';
import { SecretForm } from './SecretForm';
import { getSecretOutcome, isCustomSecret, isUnsupportedSecret } from './secretRules';
import { useSecretCard } from './useSecretCard';

export interface SecretRequestCardProps {
  message: Message;
}

export function SecretRequestCard({ message }: SecretRequestCardProps) {
  const { engine } = useWorkspace();
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const { id: messageId, secret } = message;
  // The hooks of SecretCard need a complete place, so the check is made here, before that
  // component mounts.
  if (!secret || !botId || !threadId) return null;
  return <SecretCard secret={secret} place={{ engine, botId, threadId, messageId }} />;
}

interface SecretCardProps {
  secret: SecretRequest;
  /**
   * Taken from the hook's second parameter, so the two types cannot drift apart.
   */
  place: Parameters<typeof useSecretCard>[1];
}

function SecretCard({ secret, place }: SecretCardProps) {
  const { t } = useI18n();
  const { act, running, outcome, error, isStored } = useSecretCard(secret, place);
  const isBusy = running !== null;
  const frame = useFocusAfterBusy(isBusy);
  // An outcome from this session wins over the one derived from the message, which may not have
  // been reloaded yet.
  const end = outcome ?? getSecretOutcome(secret);
  // Shared props for the plain buttons. One running action disables them all, but only the button
  // whose action matches is shown as pressed.
  const getButtonProps = (action: 'resume' | 'provided' | 'dismiss') => ({
    disabled: isBusy,
    isPressed: running === action,
    onClick: () => act(action),
  });

  // Built once and placed in the unsupported, stored and entry states. For an unsupported request
  // it closes the request, since there is nothing to come back to later.
  const dismissButton = (
    <CardButton variant="ghost" data-vault-r12-dismiss="" {...getButtonProps('dismiss')}>
      {isUnsupportedSecret(secret) ? t('Закрыть запрос') : t('Позже')}
    </CardButton>
  );

  // The order of the checks matters. An ended request must not show inputs again, and an
  // unsupported one must not reach the form.
  const controls = () => {
    if (end) {
      // Offered only when the message itself says that the value was provided but the request not
      // resumed. An outcome from this session hides the button.
      const isResumable = secret.provided && !secret.resumed && !outcome;
      return (
        <>
          <CardState tone={end.isDone ? 'success' : 'muted'} data-vault-r12-done="">
            {end.text}
          </CardState>
          {isResumable && (
            <div className="server-card__actions">
              <CardButton data-vault-r12-resume="" {...getButtonProps('resume')}>
                {t('Возобновить запрос')}
              </CardButton>
            </div>
          )}
        </>
      );
    }
    if (isUnsupportedSecret(secret)) {
      return (
        <>
          <CardState tone="muted">{t('Этот тип подключения не поддерживается в Tolva')}</CardState>
          <div className="server-card__actions">{dismissButton}</div>
        </>
      );
    }
    // The value is already saved and only the message to the bot is left, so the form is not shown
    // and the secret need not be typed again.
    if (isStored) {
      return (
        <div className="server-card__actions">
          <CardButton variant="primary" {...getButtonProps('provided')}>
            {t('Сообщить боту')}
          </CardButton>
          {dismissButton}
        </div>
      );
    }
    // Saved entries are offered for custom secrets only. Both children get the same running value,
    // so a save blocks the list and a pick blocks the form.
    return (
      <>
        {isCustomSecret(secret) && <SavedSecrets place={place} running={running} onUse={act} />}
        <SecretForm secret={secret} running={running} onSave={act}>
          {dismissButton}
        </SecretForm>
      </>
    );
  };

  return (
    <CardFrame
      ref={frame}
      icon={KeyRound}
      heading={secret.title || t('Нужен защищённый ключ')}
      text={secret.description || t('Значение уходит прямо в движок и не появляется в сообщении.')}
      className="interactive-card vault-r12"
      data-vault-r12={place.messageId}
      aria-busy={isBusy}
    >
      {controls()}
      <CardError data-vault-r12-error="">{error}</CardError>
    </CardFrame>
  );
}
