/*
 * Renders the published apps as links that open in a new tab, each with a line about the bot it
 * came from. The rows come from the workspace store and the bots from the engine, while
 * useProfileData supplies the loading state. EngineList uses that state to decide whether the
 * rows, an error, a skeleton or the empty text appears.
 */
import { AppWindow, ExternalLink } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { EmptyState } from '../../shell/kit/EmptyState';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { EngineList } from './EngineList';
import { ToolsHead } from './ToolsHead';
import { describeOrigin } from './teamStats';
import { useProfileData } from './useProfileData';
import '../../shell/kit/SettingsRow.css';

/** Lists the pages that bots have published. */
export function AppsView() {
  const { t } = useI18n();
  const { engine, workspaceStore } = useWorkspace();
  // The same object goes to the refresh button in the head and to the list, so both reflect one
  // load and a retry in either place updates both.
  const data = useProfileData();
  const bots = useStore(engine, (state) => state.bots);
  // An empty array here does not yet mean that nothing is published: EngineList shows the empty
  // text only when no load is running. Apps already in the store stay visible during a refresh.
  const apps = useStore(workspaceStore, (state) => state.publishedApps);
  return (
    <>
      <ToolsHead
        eyebrow={t('Опубликовано ботами')}
        title={t('Приложения')}
        refresh={{ label: t('Обновить приложения'), data }}
      />
      <EngineList
        data={data}
        isEmpty={apps.length === 0}
        empty={
          <EmptyState
            compact
            icon={<AppWindow />}
            title={t('Нет опубликованных приложений')}
            description={t('Здесь появятся ссылки на приложения, которые опубликуют боты.')}
          />
        }
      >
        <SettingsGroup>
          {apps.map(({ id, url, name, botId, updatedAt }) => (
            <a key={id} className="r18-row" href={url} target="_blank" rel="noopener noreferrer">
              <span className="r18-row__label">
                {name}
                <span className="r18-row__sub">{describeOrigin(bots, botId, updatedAt)}</span>
              </span>
              <ExternalLink className="r18-row__chevron" aria-hidden="true" />
            </a>
          ))}
        </SettingsGroup>
      </EngineList>
    </>
  );
}
