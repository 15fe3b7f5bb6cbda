import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useRefreshOnFocus } from '../../shell/kit/useRefreshOnFocus';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/**
 * Shows a note in place of its children while the skills feature is off. Skill lists may be empty
 * then, and the switches of single skills have no effect.
 */
export function SkillsOffNote({ children = null }: { children?: ReactNode }) {
  const { t } = useI18n();
  const { settingsStore, navigation } = useWorkspace();
  const isOff = useStore(settingsStore, ({ config }) => config?.features?.skillBurger === false);
  useRefreshOnFocus(settingsStore.loadConfig);
  if (!isOff) return children;
  return (
    <p role="status" data-skills-off="">
      {t('Навыки выключены для всех ботов.')}{' '}
      <Button size="sm" onClick={() => navigation.openSettings('features')}>
        {t('Функции')}
      </Button>
    </p>
  );
}
