import { useState } from 'react';
import {
  endOtherOwnerBrowsers,
  revokeDevice,
  revokeOtherDevices,
} from '../../engine/endpoints/devices';
import type { Device } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { findStepUpDigest } from '../passkeys/stepUp';

export type DeviceActions = ReturnType<typeof useDeviceActions>;

/** Signs out one device, all others or all devices. Runs one action at a time. */
export function useDeviceActions() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction();
  /** The digest of the action that needs a passkey confirmation. */
  const [digest, setDigest] = useState<string | null>(null);

  /** On the engine's own computer the owner has no session to end, and keeps unsent messages. */
  const isLocalOwner = () => engine.get().session?.kind === 'loopback';

  const disconnect = ({ id, current }: Device) =>
    run(id, async () => {
      // Every device may sign itself out, also without the permission to sign out others.
      if (current) {
        if (!(await engine.logout())) return;
      } else {
        await revokeDevice(engine.api, id);
        await engine.loadSection('devices');
      }
      engine.setNotice(t('Устройство отключено. Данные и история сохранены.'));
    });

  const disconnectOthers = () => {
    const others = engine.get().devices.filter(({ current }) => !current);
    void run('others', async () => {
      const browsers = await endOtherOwnerBrowsers(engine.api);
      if (others.length + browsers === 0)
        return engine.setNotice(t('Других активных устройств нет'));
      const ended = await Promise.allSettled(others.map(({ id }) => revokeDevice(engine.api, id)));
      await engine.loadSection('devices');
      const failed = ended.find((one) => one.status === 'rejected');
      if (failed) throw failed.reason;
      engine.setNotice(t('Другие устройства отключены. Эта сессия остаётся активной.'));
    });
  };

  const revokeAll = async (token?: string) => {
    const grant = token && digest ? { token, digest } : null;
    await revokeOtherDevices(engine.api, grant);
    const isSignedOut = isLocalOwner() || (await engine.logout());
    if (isSignedOut) engine.setNotice(t('Все устройства отключены. История и файлы сохранены.'));
  };
  const disconnectAll = () => {
    const deviceIds = engine.get().devices.map(({ id }) => id);
    if (running) return;
    if (deviceIds.length === 0 && !isLocalOwner())
      return engine.setNotice(t('Активных устройств нет'));
    const question = isLocalOwner()
      ? t(
          'Отключить все устройства? На этом компьютере всё останется как есть, история и файлы тоже.',
        )
      : t('Выйти на всех устройствах, включая это? История и файлы сохранятся.');
    if (!window.confirm(question)) return;
    void run('all', async () => {
      const context = { deviceIds: deviceIds.sort() };
      const requiredDigest = await findStepUpDigest(engine.api, 'revoke_all_devices', context);
      if (requiredDigest) setDigest(requiredDigest);
      else await revokeAll();
    });
  };

  return {
    busy: running,
    error,
    disconnect,
    disconnectOthers,
    disconnectAll,
    stepUp: digest && {
      action: 'revoke_all_devices' as const,
      actionDigest: digest,
      // The dialog reports any failure as one of the passkey, so this one is shown in the list.
      onVerified: (token: string) => run('all', () => revokeAll(token)),
      onClose: () => setDigest(null),
    },
  };
}
