import { tell } from '../../engine/pageEvents';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Leads to where a bot gets its computer. Phones have a window for that instead of the page. */
export function useComputerWay(onClose: () => void): (() => void) | undefined {
  const { onOpenSettings } = useWorkspace().ways;
  const { settingsLayout } = useDeviceProfile().capabilities;
  if (settingsLayout === 'mobile-compact-5') {
    return () => {
      onClose();
      tell('tolva:t21', { view: 'where' });
    };
  }
  return () => onOpenSettings('computers');
}
