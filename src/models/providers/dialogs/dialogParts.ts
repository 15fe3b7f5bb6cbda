/*
 * Turns a provider's record into decisions for the dialog: which sections to show, whether sign-in
 * can start and which status text fits. The functions only read the record and keep no state, so
 * calling them again after a refresh gives the up-to-date picture.
 */
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { instanceReadiness, isInstanceReady } from '../../instances';
import { keySectionOfInstance } from '../keySections';
import { claudeSignInCommand } from '../signIn/signInRules';

/** Decides which forms and buttons the dialog of a provider shows. */
export function getDialogParts(instance: ProviderInstance, isCloud: boolean) {
  const { access, driverKind, readOnly, cliDefault, install, url, missing } = instance;
  // A read-only provider never counts as disconnected, which switches off every connecting form
  // for it at once.
  const isDisconnected = !readOnly && !isInstanceReady(instance);
  const takesKey = access === 'custom' || keySectionOfInstance(instance) !== null;
  // A provider that takes no key is assumed to work through a program, even if it names neither a
  // default command nor an installer.
  const hasProgram = isDisconnected && (Boolean(cliDefault) || install !== undefined || !takesKey);
  const hasAddress = access === 'custom' && url !== undefined;
  const isClaude = driverKind === 'claudeAgent' && access === 'subscription';
  // A ready provider can always be disconnected unless it is read-only. One that isn't ready can
  // be only if it is a custom server with an address that isn't marked missing.
  return {
    keyForm: isDisconnected && takesKey,
    /** Whether the dialog offers to change the saved address or key. */
    isChangeable:
      !readOnly && !isDisconnected && (hasAddress || keySectionOfInstance(instance) !== null),
    isLeavable: !readOnly && (!isDisconnected || (hasAddress && !missing)),
    install: isDisconnected ? install : undefined,
    desktopNotice: hasProgram && isCloud,
    cliForm: hasProgram && !isCloud,
    terminalCommand: isDisconnected && isClaude ? claudeSignInCommand(instance) : null,
    signsInByTerminal: isClaude && instance.claudeSignIn === 'terminal',
  };
}

/** Whether the provider has a sign-in and everything that the sign-in needs is installed. */
export function canSignIn(instance: ProviderInstance): boolean {
  const readiness = instanceReadiness(instance);
  // With readiness 'signin' the sign-in is offered right away. In the remaining state it is
  // offered only if nothing is marked missing.
  if (instance.readOnly || !instance.authentication || readiness === 'ready') return false;
  return readiness === 'signin' || !instance.missing;
}

/** Explains the status of a provider. */
export function aboutText(instance: ProviderInstance): string {
  if (instance.readOnly) {
    return 'Эта запись задана конфигурацией сервера, здесь её можно только посмотреть.';
  }
  // The caller fills {value0} with the place of the model picker. An empty reason falls back to
  // the general setup text, because || is used rather than ??.
  const texts = {
    ready: 'Модели этого провайдера можно выбрать {value0} или в карточке бота.',
    setup: instance.reason || 'Установите CLI или добавьте поддерживаемый ключ в настройках ИИ.',
    signin:
      'Войдите через официальную страницу провайдера. Tolva не спрашивает пароль от вашего аккаунта.',
  };
  return texts[instanceReadiness(instance)];
}
