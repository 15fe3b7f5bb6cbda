/*
 * Renders preview, code and diff as one tab list, although their state lives in two places.
 * Preview and code are values of `state.tab`, while the diff is a separate flag that hides both.
 * The diff tab is disabled until there are two versions to compare.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { handleTabListKey } from '../../../shell/kit/tabListKeys';
import type { PanelProps } from './panelContext';

export function CanvasTabs({ state, context, isDiffShown, setDiffShown }: PanelProps) {
  const { t } = useI18n();
  const hasVersions = state.artifacts.length > 1;
  // Only the selected tab can be reached with the Tab key. `handleTabListKey` receives the key
  // presses for moving between the tabs.
  const tabProps = (isSelected: boolean) => ({
    type: 'button' as const,
    role: 'tab',
    'aria-selected': isSelected,
    tabIndex: isSelected ? 0 : -1,
  });
  // Both steps are needed: with the diff open, changing the tab alone would leave the diff on
  // screen.
  const show = (tab: 'preview' | 'code') => {
    setDiffShown(false);
    context.dispatch({ type: 'tab', tab });
  };
  return (
    <div
      className="canvas-seq70__tabs"
      role="tablist"
      aria-label={t('Холст')}
      onKeyDown={handleTabListKey}
    >
      {(['preview', 'code'] as const).map((tab) => (
        <button
          key={tab}
          {...tabProps(!isDiffShown && state.tab === tab)}
          data-canvas-tabbtn-seq70={tab}
          onClick={() => show(tab)}
        >
          {tab === 'preview' ? t('Превью') : t('Код')}
        </button>
      ))}
      <button
        {...tabProps(isDiffShown)}
        data-canvas-tabbtn-seq77="diff"
        disabled={!hasVersions}
        title={
          hasVersions
            ? t('Различия кода между версиями')
            : t('Пока только одна версия — сравнивать не с чем.')
        }
        onClick={() => setDiffShown(true)}
      >
        {t('Разница')}
      </button>
    </div>
  );
}
