/*
 * Renders the header of the team tools. `ToolsHead` lays out the title and the refresh button,
 * which reloads through `data`, and the child button opens the `groups` settings through the
 * workspace navigation.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ToolsHead } from './ToolsHead';
import type { ProfileData } from './useProfileData';

export function TeamHead({ title, data }: { title: string; data: ProfileData }) {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  return (
    <ToolsHead title={title} refresh={{ label: t('Обновить карту команды'), data }}>
      <Button size="sm" onClick={() => navigation.openSettings('groups')}>
        {t('Группы и резервные модели')}
      </Button>
    </ToolsHead>
  );
}
