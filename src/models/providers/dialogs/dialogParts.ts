import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { instanceReadiness, isInstanceReady } from '../../instances';
import { keySectionOfInstance } from '../keySections';
import { claudeSignInCommand } from '../signIn/signInRules';

/** Which ways to connect a provider its dialog offers. */
export function dialogParts(instance: ProviderInstance, isCloud: boolean) {
  const { access, driverKind, readOnly, cliDefault, install, url, missing } = instance;
  const isOpen = !readOnly && !isInstanceReady(instance);
  const takesKey = access === 'custom' || keySectionOfInstance(instance) !== null;
  const hasProgram = isOpen && (Boolean(cliDefault) || install !== undefined || !takesKey);
  const hasAddress = access === 'custom' && url !== undefined;
  const isClaude = driverKind === 'claudeAgent' && access === 'subscription';
  return {
    keyForm: isOpen && takesKey,
    /** What connects it can be corrected. */
    isChangeable: !readOnly && !isOpen && (hasAddress || keySectionOfInstance(instance) !== null),
    isLeavable: !readOnly && (!isOpen || (hasAddress && !missing)),
    install: isOpen ? install : undefined,
    desktopNotice: hasProgram && isCloud,
    cliForm: hasProgram && !isCloud,
    terminalCommand: isOpen && isClaude ? claudeSignInCommand(instance) : null,
    signsInByTerminal: isClaude && instance.claudeSignIn === 'terminal',
  };
}

/** Whether the sign-in can begin here: there is one, and what it needs is there. */
export function canSignIn(instance: ProviderInstance): boolean {
  const readiness = instanceReadiness(instance);
  if (instance.readOnly || !instance.authentication || readiness === 'ready') return false;
  return readiness === 'signin' || !instance.missing;
}

/** What a provider's state means for the user, in a sentence. */
export function aboutText(instance: ProviderInstance): string {
  if (instance.readOnly) {
    return 'Эта запись задана конфигурацией сервера, здесь её можно только посмотреть.';
  }
  const texts = {
    ready: 'Модели этого провайдера можно выбрать {value0} или в карточке бота.',
    setup: instance.reason || 'Установите CLI или добавьте поддерживаемый ключ в настройках ИИ.',
    signin:
      'Войдите через официальную страницу провайдера. Tolva не спрашивает пароль от вашего аккаунта.',
  };
  return texts[instanceReadiness(instance)];
}
