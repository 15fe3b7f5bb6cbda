/*
 * Shows one provider's status and offers the ways to connect, check or disconnect it. The outer
 * component owns a single shared action, so the modal frame around the content knows when
 * something is running. The inner component asks getDialogParts which sections fit the provider's
 * current state and renders those. The key, install and program forms, both sign-in hooks and the
 * check button get the same apply function, which moves bots to the provider using a snapshot
 * taken when the dialog opened.
 */
import { useState } from 'react';
import { checkInstance } from '../../../engine/endpoints/providers';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isInstanceReady } from '../../instances';
import { applyConnectedProvider } from '../applyConnectedProvider';
import { DesktopNotice } from '../DesktopOnly';
import { getModelPickerLocation } from '../modelPickerLocation';
import { readinessText } from '../readinessText';
import { AuthFlow } from '../signIn/AuthFlow';
import { isAuthFlowActive } from '../signIn/signInRules';
import { TerminalCommand, TerminalWaiting } from '../signIn/TerminalSignIn';
import { useProviderSignIn } from '../signIn/useProviderSignIn';
import { useTerminalSignIn } from '../signIn/useTerminalSignIn';
import { isCloudSurface } from '../surface';
import { CliForm } from './CliForm';
import type { Action } from './connectionMethod';
import { Disclosure } from './Disclosure';
import { DisconnectButton } from './DisconnectButton';
import { aboutText, canSignIn, getDialogParts } from './dialogParts';
import { InstallSection } from './InstallSection';
import { KeyForm } from './KeyForm';
import { ProviderModal } from './ProviderModal';

interface ProviderConnectionProps {
  instance: ProviderInstance;
  action: Action;
  onClose: () => void;
}

/**
 * Connects, checks or disconnects one provider. Depending on the provider, the user signs in,
 * enters a key or installs a program.
 */
function ProviderConnection({ instance, action, onClose }: ProviderConnectionProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { instanceId, displayName: name } = instance;
  const { run, error, setError } = action;
  // The running value is the name of the current action, such as 'check', and null when nothing
  // runs.
  const isBusy = action.running !== null;
  const isReady = isInstanceReady(instance);
  // Computed again on each render, so the sections follow the provider: once it becomes ready, the
  // key form gives way to the disclosure for changing the key.
  const parts = getDialogParts(instance, isCloudSurface());

  // The initializer runs once, on the first render, so this keeps the state from before any
  // connecting. Reading readiness inside apply instead could find the provider already ready after
  // a refresh, and a new connection would no longer count as new. Example: the dialog opens on a
  // provider that isn't ready, a sign-in makes it ready, and apply still passes true.
  const [before] = useState(() => ({ isReady, bots: engine.get().bots }));
  const apply = () =>
    applyConnectedProvider(engine, instanceId, name, !before.isReady, before.bots);
  // Both sign-in hooks are called on each render, as React requires a stable order of hooks. Which
  // one starts is decided at the button by parts.signsInByTerminal.
  const signIn = useProviderSignIn({ instance, action, apply });
  const terminal = useTerminalSignIn({ instance, action, apply });
  const { flow } = signIn;
  // Hides the sign-in button while either kind of sign-in is under way. A flow that exists but is
  // no longer active leaves the button visible, with the text for starting again.
  const isSigningIn = isAuthFlowActive(flow) || terminal.isWaiting;
  const check = () =>
    run('check', async () => {
      try {
        await checkInstance(engine.api, instanceId);
      } catch (failure) {
        // Reloads the provider, because the failed check may have changed its status.
        await engine.refreshInstances();
        // Rethrowing keeps the failure visible to the action and stops the code below from moving
        // bots to a provider that failed its check.
        throw failure;
      }
      // Awaited inside the action, so the dialog stays busy until the bots are moved, and an error
      // here fails the check as well.
      await apply();
    });
  // The terminal case comes first and wins even if a flow exists. Otherwise an existing flow of
  // any state selects the text for starting again.
  const startText = parts.signsInByTerminal
    ? t('Открыть Terminal для входа')
    : flow
      ? t('Начать вход заново')
      : t('Начать вход');
  const methodProps = { instance, action, apply, onClose };

  // The key form and the change disclosure never show together, because the first needs a
  // disconnected provider and the second a connected one. When sign-in is unavailable, the reason
  // both disables the button and becomes its tooltip.
  return (
    <>
      <div className="provider-status" data-ready={isReady}>
        <strong>{t(readinessText(instance, 'seq88.st_ready'))}</strong>
        <p>{t(aboutText(instance), { value0: getModelPickerLocation() })}</p>
      </div>
      {parts.keyForm && <KeyForm {...methodProps} />}
      {parts.isChangeable && (
        <div className="provider-change">
          <Disclosure label={t(instance.url ? 'Изменить адрес или ключ' : 'Сменить ключ')}>
            <KeyForm {...methodProps} />
          </Disclosure>
        </div>
      )}
      {parts.install && <InstallSection {...methodProps} install={parts.install} />}
      {parts.desktopNotice && <DesktopNotice />}
      {parts.cliForm && <CliForm {...methodProps} />}
      {parts.terminalCommand && (
        <TerminalCommand command={parts.terminalCommand} onError={setError} />
      )}
      {terminal.isWaiting && <TerminalWaiting instance={instance} />}
      {flow && <AuthFlow flow={flow} signIn={signIn} isBusy={isBusy} onCancel={onClose} />}
      {error && <FormError>{error}</FormError>}
      <footer className="dialog-actions">
        <Button disabled={isBusy} onClick={check}>
          {t('mig.check')}
        </Button>
        {canSignIn(instance) && !isSigningIn && (
          <Button
            variant="primary"
            disabled={isBusy || Boolean(instance.authenticationUnavailableReason)}
            title={instance.authenticationUnavailableReason}
            onClick={parts.signsInByTerminal ? terminal.start : signIn.start}
          >
            {startText}
          </Button>
        )}
        {parts.isLeavable && (
          <DisconnectButton instance={instance} action={action} onDone={onClose} />
        )}
      </footer>
    </>
  );
}

interface ProviderDialogProps {
  instance: ProviderInstance;
  onClose: () => void;
}

/** The dialog that connects, checks or disconnects one provider. */
export function ProviderDialog({ instance, onClose }: ProviderDialogProps) {
  const { t } = useI18n();
  // The action is created here rather than in ProviderConnection, because the modal needs its
  // running state to refuse closing while the content is busy.
  const action = useAction();
  return (
    <ProviderModal
      eyebrow={t('ИИ и модели')}
      title={instance.displayName}
      isBusy={action.running !== null}
      onClose={onClose}
    >
      <ProviderConnection instance={instance} action={action} onClose={onClose} />
    </ProviderModal>
  );
}
