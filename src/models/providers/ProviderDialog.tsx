/*
 * Shows the state of one provider and offers what fits it: a key form, a new check or signing out.
 * Both the check and the key form first ask the engine to test the instance and then call
 * applyConnectedProvider, which refreshes the list, may switch bots and sets the notice. Checking
 * and signing out run through one shared action, whose running state locks the footer buttons and
 * the closing of the dialog. Signing out takes a second click, held in local state.
 */
import { useState } from 'react';
import { signOutProvider } from '../../engine/endpoints/providerSignIn';
import { checkInstance } from '../../engine/endpoints/providers';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { isInstanceReady } from '../instances';
import { applyConnectedProvider } from './applyConnectedProvider';
import { KeyForm } from './KeyForm';
import { keySectionOfInstance } from './keySections';
import { readinessText } from './readinessText';

interface ProviderDialogProps {
  instance: ProviderInstance;
  onClose: () => void;
}

/** Connects, checks or disconnects one provider. */
export function ProviderDialog({ instance, onClose }: ProviderDialogProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction();
  const [isLeaving, setLeaving] = useState(false);
  const { instanceId, displayName: name, readOnly, reason } = instance;
  const isReady = isInstanceReady(instance);
  // Without a key section there is no key form, and the footer actions are all that is offered.
  const section = keySectionOfInstance(instance);
  // While an action runs, the close handler of the modal does nothing, so its error can still be
  // shown here.
  const isBusy = running !== null;

  // Read-only wins over ready, and ready wins over the engine's reason. The general sign-in hint
  // is used when the reason is missing or empty, which is why this is || and not ??.
  const about = readOnly
    ? t('Эта запись задана конфигурацией сервера, здесь её можно только посмотреть.')
    : isReady
      ? t('Модели этого провайдера можно выбрать в заголовке чата или в карточке бота.')
      : reason ||
        t(
          'Войдите через официальную страницу провайдера. Tolva не спрашивает пароль от вашего аккаунта.',
        );
  // The dialog stays open after a check, and the outcome appears as a notice or as the error
  // below.
  const check = () =>
    run('check', async () => {
      // This has to finish first, because applyConnectedProvider judges readiness from the list it
      // fetches afterwards.
      await checkInstance(engine.api, instanceId);
      await applyConnectedProvider(engine, instanceId, name);
    });
  // The sign-out comes before the refresh, so that the new list already reflects it, and the
  // notice comes last, so a failure in either step does not announce a disconnection.
  const disconnect = async () => {
    const isDone = await run('leave', async () => {
      await signOutProvider(engine.api, instanceId);
      await engine.refreshInstances();
      engine.setNotice(t('{value0} отключён', { value0: name }));
    });
    // After a failure the dialog remains open, still at the confirmation step, with the error
    // visible.
    if (isDone) onClose();
  };

  return (
    <AppModal
      eyebrow={t('ИИ и модели')}
      title={name}
      className="provider-dialog"
      onClose={() => isBusy || onClose()}
    >
      <div className="provider-status" data-ready={isReady}>
        <strong>{t(readinessText(instance, 'seq88.st_ready'))}</strong>
        <p>
          {section && !isReady && !reason
            ? t('Ключ уходит прямо в движок и не попадает в журнал интерфейса.')
            : about}
        </p>
      </div>
      {section && !isReady && !readOnly && (
        <KeyForm
          section={section}
          submit={t('Сохранить и подключить')}
          onSaved={async () => {
            // The same sequence as in check, but followed by closing. An unconfirmed provider
            // closes the dialog too, since applyConnectedProvider reports that case with a notice
            // instead of throwing; a rejected call skips onClose.
            await checkInstance(engine.api, instanceId);
            await applyConnectedProvider(engine, instanceId, name);
            onClose();
          }}
        />
      )}
      {error && <p role="alert">{error}</p>}
      {isLeaving ? (
        <footer className="dialog-actions">
          <span>{t('Отключить этого провайдера?')}</span>
          <Button disabled={isBusy} onClick={() => setLeaving(false)}>
            {t('r20a.keep')}
          </Button>
          <Button variant="danger" disabled={isBusy} onClick={disconnect}>
            {t('Да, отключить')}
          </Button>
        </footer>
      ) : (
        <footer className="dialog-actions">
          {isReady && !readOnly && (
            <Button variant="ghost" disabled={isBusy} onClick={() => setLeaving(true)}>
              {t('Отключить')}
            </Button>
          )}
          <Button disabled={isBusy} onClick={check}>
            {t('mig.check')}
          </Button>
        </footer>
      )}
    </AppModal>
  );
}
