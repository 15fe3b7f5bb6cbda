/*
 * Lists the imported agents for which a bot was created, with counts and buttons for the next
 * steps. Each agent leads to its created bot through `bots`, and from there to the live bot in the
 * engine's state and to the engine's counts. Opening a bot selects its thread and closes the
 * surrounding windows. Without engine counts, the numbers come from the export and the card
 * switches.
 */
import type { ImportContents, ImportCounts } from '../../engine/migration/importContents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { CreatedBot, ReviewAgent } from '../service/types';
import { type CardSwitches, getCards } from './cardSwitches';

interface ImportedAgentsProps {
  agents: ReviewAgent[];
  /** The created bots by the id of their agent. */
  bots: ReadonlyMap<string, CreatedBot>;
  /** What each bot has received, if the engine counts it. */
  contents: ReadonlyMap<CreatedBot | undefined, ImportContents>;
  /**
   * Needed only without engine counts: the memories shown are then the agent's cards that were
   * switched on.
   */
  on: CardSwitches;
  onSendToCloud: (agentId: string) => void;
  onClose: () => void;
}

/**
 * Adds both counts, so 12 stored and 3 known give 15.
 */
const countHere = ({ stored, known }: ImportCounts): number => stored + known;

/** Lists the created bots with their next steps. */
export function ImportedAgents({
  agents,
  bots,
  contents,
  on,
  onSendToCloud,
  onClose,
}: ImportedAgentsProps) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  const allBots = useStore(engine, (state) => state.bots);
  // An empty map would otherwise leave an empty list on the page.
  if (bots.size === 0) return null;
  return (
    <ul className="rows seq82-moved">
      {agents.map((agent) => {
        const { source_agent_id: agentId, archive_threads, skills } = agent;
        const created = bots.get(agentId);
        if (!created) return null;
        // The created bot comes from the import result, this one from the engine's current state.
        // It can be missing there, and then the buttons that open it are hidden while the row and
        // its cloud button stay.
        const bot = allBots.find(({ id }) => id === created.id);
        const own = contents.get(created);
        // Counts only newly stored items, unlike the chats and memories: 2 skills and 1 document
        // stored give 3, whatever was known before. Without engine counts it falls back to the
        // number of skills in the export.
        const newSkills = own ? own.skills.stored + own.documents.stored : skills.length;
        const openBot = () => {
          if (!bot) return;
          // Uses the main thread if the bot has one, and otherwise its current `threadId`.
          engine.selectThread(bot.id, bot.mainThreadId ?? bot.threadId);
          navigation.close();
          onClose();
        };
        /**
         * Imported skills are off. The user reviews them in the settings and enables them there.
         */
        const openSkills = () => {
          // The bot has to be opened first, because `openBot` closes the navigation. In the
          // reverse order, that call would come after the settings were opened.
          openBot();
          navigation.openSettings('skills');
        };
        return (
          <Row
            key={agentId}
            as="li"
            isMultiline
            title={<strong>{created.name}</strong>}
            note={t('mig.w2_moved_meta', {
              value0: own ? countHere(own.chats) : archive_threads.length,
              value1: own
                ? countHere(own.memories)
                : getCards([agent]).filter(({ key }) => on[key]).length,
            })}
            facts={
              newSkills > 0 &&
              t('Документы и навыки пришли выключенными: {value0}', { value0: newSkills })
            }
            actions={
              <>
                {bot && newSkills > 0 && (
                  <Button size="sm" onClick={openSkills}>
                    {t('Включить навыки')}
                  </Button>
                )}
                {bot && (
                  <Button size="sm" onClick={openBot}>
                    {t('mig.open_agent')}
                  </Button>
                )}
                <Button size="sm" variant="ghost" onClick={() => onSendToCloud(agentId)}>
                  {t('mig.cloud_open')}
                </Button>
              </>
            }
          />
        );
      })}
    </ul>
  );
}
