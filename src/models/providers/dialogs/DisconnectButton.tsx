/*
 * Swaps a single button for a question with two answers, and signs the provider out only after the
 * second click. The sign-out, the reload of the instances and the notice run as one action, and
 * onDone follows only if all of it succeeds.
 */
import { useState } from 'react';
import { signOutProvider } from '../../../engine/endpoints/providerSignIn';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { Action } from './connectionMethod';

interface DisconnectButtonProps {
  instance: ProviderInstance;
  action: Action;
  onDone?: () => void;
}

/** Signs out of a provider or removes a server, after a confirmation. */
export function DisconnectButton({ instance, action, onDone }: DisconnectButtonProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Null means never asked and "closed" means asked and declined. The difference matters for the
  // focus: the first button takes it only after a declined question, not when the dialog first
  // appears. In the question, the button that declines takes the focus, so pressing Enter at once
  // does not disconnect.
  const [question, setQuestion] = useState<'open' | 'closed' | null>(null);
  const isBusy = action.running !== null;
  const disconnect = async () => {
    const isDone = await action.run('leave', async () => {
      await signOutProvider(engine.api, instance.instanceId);
      await engine.refreshInstances();
      engine.setNotice(t('{value0} отключён', { value0: instance.displayName }));
    });
    if (isDone) onDone?.();
  };
  if (question !== 'open') {
    return (
      <Button
        variant="ghost"
        autoFocus={question === 'closed'}
        disabled={isBusy}
        onClick={() => setQuestion('open')}
      >
        {t('Отключить')}
      </Button>
    );
  }
  return (
    <div className="provider-leave">
      <span>{t('Отключить этого провайдера?')}</span>
      <Button variant="danger" disabled={isBusy} onClick={disconnect}>
        {t('Да, отключить')}
      </Button>
      <Button autoFocus disabled={isBusy} onClick={() => setQuestion('closed')}>
        {t('r20a.keep')}
      </Button>
    </div>
  );
}
