/*
 * Runs a provider's installation and follows its progress. The install action refreshes the
 * provider list and then either moves bots to a ready provider or tells the user what is left to
 * do. Separately, an effect polls for the current step while an installation runs, whoever started
 * it.
 */
import { useEffect, useState } from 'react';
import {
  getProviderInstall,
  installProvider,
  type ProviderInstallProgress,
  refreshProviderModels,
} from '../../../engine/endpoints/providers';
import { engineErrorText } from '../../../engine/errorTexts';
import { useI18n } from '../../../i18n/I18nProvider';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isInstanceReady } from '../../instances';
import type { ConnectionMethodProps } from './connectionMethod';

const POLL_INTERVAL_MS = 1000;

/**
 * Installs a provider's program through the engine. It also shows an installation that was
 * started elsewhere.
 */
export function useInstall({ instance, action, apply }: Omit<ConnectionMethodProps, 'onClose'>) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { api } = engine;
  const { instanceId, displayName: name } = instance;
  const isInstalling = action.running === 'install' || instance.installing;
  const [step, setStep] = useState<ProviderInstallProgress['step']>();

  // Only this driver is polled; for others the step stays undefined.
  const reportsProgress = isInstalling && instance.driverKind === 'antigravityAgent';
  useEffect(() => {
    if (!reportsProgress) return;
    // The first flag skips a tick while a slow request is still open, so requests don't pile up.
    // The second discards an answer that arrives after cleanup, which would otherwise bring back
    // an old step.
    let [isAsking, isOver] = [false, false];
    const poll = async () => {
      if (isAsking) return;
      isAsking = true;
      // A failed request becomes null and leaves the last step on screen until the next tick.
      const progress = await getProviderInstall(api, instanceId).catch(() => null);
      isAsking = false;
      if (progress && !isOver) setStep(progress.step);
    };
    void poll();
    const timer = window.setInterval(poll, POLL_INTERVAL_MS);
    return () => {
      isOver = true;
      window.clearInterval(timer);
      setStep(undefined);
    };
  }, [reportsProgress, api, instanceId]);

  const install = () =>
    action.run('install', async () => {
      await installProvider(api, instanceId);
      // The refreshed record is needed because the instance captured here still describes the
      // state before installation.
      const installed = (await engine.refreshInstances())?.find(
        (one) => one.instanceId === instanceId,
      );
      if (installed?.available) {
        // A failed model refresh is reported as a notice and doesn't fail the installation, which
        // has already succeeded.
        await refreshProviderModels(api, instanceId).catch((error: unknown) =>
          engine.setNotice(
            t('CLI установлен, но каталог моделей пока не обновился: {value0}', {
              value0: engineErrorText(error),
            }),
          ),
        );
      }
      // An installed program may still need a sign-in, so bots are moved only if the provider is
      // ready.
      if (installed && isInstanceReady(installed)) return apply();
      engine.setNotice(
        t('{value0}: установка завершена. Теперь войдите или проверьте CLI.', { value0: name }),
      );
    });
  return { isInstalling, step, install };
}
