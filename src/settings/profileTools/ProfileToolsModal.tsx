/*
 * Maps a view name to a title and a component and renders that component inside one modal. The
 * views take no props: each reads its data from the workspace, so adding one means adding an entry
 * to the table. Closing is left to the owner through onClose.
 */
import type { ComponentType } from 'react';
import { BotInstructions } from '../../bots/manage/instructions/BotInstructions';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AppsView } from './AppsView';
import { AutomationsView } from './AutomationsView';
import { CreateTeamView } from './CreateTeamView';
import { SkillsView } from './SkillsView';
import { TeamMap } from './TeamMap';
import { TeamHead } from './ToolsHead';
import { useProfileData } from './useProfileData';
import './profileTools.css';

/** Edits the name and the instructions of the selected bot. */
function InstructionsView() {
  const bot = useStore(useWorkspace().engine, (state) => state.selectedBot);
  // Without a selected bot nothing is rendered. The key makes React build a new editor when the
  // selection changes, so no local state of one bot carries over to the next.
  return bot && <BotInstructions key={bot.id} bot={bot} />;
}

function TeamView() {
  const { t } = useI18n();
  // Loaded once here and shared, so the refresh in the head and the map below show the same
  // loading state.
  const data = useProfileData();
  return (
    <>
      <TeamHead title={t('Как работают боты')} data={data} />
      <TeamMap data={data} />
    </>
  );
}

interface ToolsView {
  /**
   * The untranslated text; the modal passes it to t when it renders.
   */
  title: string;
  View: ComponentType;
}

const team: ToolsView = { title: 'Карта команды', View: TeamView };
/**
 * The undefined in the type makes callers handle unknown names, since view is a plain string.
 */
const views: Record<string, ToolsView | undefined> = {
  team,
  'create-team': { title: 'Новая команда', View: CreateTeamView },
  automations: { title: 'Автоматизации', View: AutomationsView },
  apps: { title: 'Опубликованные приложения', View: AppsView },
  instructions: { title: 'Инструкции', View: InstructionsView },
  skills: { title: 'Навыки', View: SkillsView },
};

interface ProfileToolsModalProps {
  view: string;
  onClose: () => void;
}

/**
 * The dialog for the team map, automations, published apps, instructions or skills. `view`
 * selects one.
 */
export function ProfileToolsModal({ view, onClose }: ProfileToolsModalProps) {
  const { t } = useI18n();
  // An unknown name falls back to the team map: 'apps' gives AppsView, while a name such as
  // 'other' gives TeamView.
  const { title, View } = views[view] ?? team;
  return (
    <AppModal className="profile-tools-modal" title={t(title)} onClose={onClose}>
      <div className="profile-tools">
        <View />
      </div>
    </AppModal>
  );
}
