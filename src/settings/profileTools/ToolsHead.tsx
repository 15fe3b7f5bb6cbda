/*
 * Lays out a tools header, with the titles on one side and the buttons on the other, and builds
 * the team header on top of it. The refresh button takes its loading state and its action from the
 * same `data` object, so it follows loads that were started elsewhere too.
 */
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { ProfileData } from './useProfileData';

interface ToolsHeadProps {
  /**
   * Small text above the title. Without it, no element is rendered.
   */
  eyebrow?: string;
  title: string;
  /**
   * Further buttons, placed before the refresh button.
   */
  children?: ReactNode;
  /** Adds a refresh button with this label. */
  refresh?: { label: string; data: ProfileData };
}

export function ToolsHead({ eyebrow, title, children, refresh }: ToolsHeadProps) {
  return (
    <header className="profile-tools__head">
      <div>
        {eyebrow && <span className="eyebrow">{eyebrow}</span>}
        <h3>{title}</h3>
      </div>
      <div className="profile-tools__buttons">
        {children}
        {refresh && (
          <RefreshButton
            isIconOnly
            label={refresh.label}
            isLoading={refresh.data.isLoading}
            onRefresh={() => refresh.data.load()}
          />
        )}
      </div>
    </header>
  );
}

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
