/*
 * Lists the archived chats of the bots and lets the user restore one and go to it. The bots'
 * archived counts form the key of the query, which loads a page of chats per bot and merges the
 * pages. Nothing is rendered until there are chats or an error to show. After a successful restore
 * the surrounding screen is closed.
 */
import { getThreadPage } from '../../../engine/endpoints/threads';
import { shortDateLabel } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../../shell/engineState/types';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Row } from '../../../shell/kit/Row';
import { useAction } from '../../../shell/kit/useAction';
import { useQuery } from '../../../shell/kit/useQuery';
import { useStore } from '../../../shell/kit/useStore';
import { restoreThread } from '../../../shell/screens/openThread';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { BotAvatar } from '../../avatar/BotAvatar';
import { displayThreadTitle } from '../../mainBot';
import './archive.css';

/** Loads the archived chats of all bots, the most recently archived ones first. */
async function loadArchivedChats({ api, get }: EngineState) {
  // Skips bots with a count of zero or with no counts at all, which saves a request for each.
  const bots = get().bots.filter(({ threadCounts }) => threadCounts?.archived);
  // The requests run side by side. If one fails, the whole load fails, so the user sees an error
  // and not a silently shortened list.
  const pages = await Promise.all(
    bots.map(async (bot) => ({ bot, ...(await getThreadPage(api, bot.id, 'archived')) })),
  );
  // Sorting follows the merge, so chats of different bots mix by time: for times 1 and 2 the
  // difference 2 - 1 is positive and puts the later one first. A chat without a time counts as 0
  // and goes last.
  return {
    hasMore: pages.some(({ hasMore }) => hasMore),
    chats: pages
      .flatMap(({ bot, threads }) => threads.map((thread) => ({ bot, ...thread })))
      .sort((one, other) => (other.archivedAt ?? 0) - (one.archivedAt ?? 0)),
  };
}

export function ArchivedChats() {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  // Gives a text such as 'ada 1,mira 2'. Texts compare by value, so store changes that leave the
  // ids and archived counts alone produce an equal key.
  const counts = useStore(engine, ({ bots }) =>
    bots.map(({ id, threadCounts }) => `${id} ${threadCounts?.archived}`).join(),
  );
  const { answer, error: loadError } = useQuery(counts, () => loadArchivedChats(engine));
  const { running, run, error } = useAction();
  const open = (botId: string, threadId: string) =>
    run(threadId, async () => {
      // Has to finish before the screen closes. If it throws, the close is skipped and the error
      // appears in the section.
      await restoreThread(engine, botId, threadId);
      navigation.close();
    });
  // A failed restore takes precedence over a failed load, as it answers the user's latest click.
  const problem = error ?? loadError;
  if (!problem && !answer?.chats.length) return null;
  return (
    <section className="settings-card archive676--settings" data-archived-chats="">
      <h3 className="archive676__title">{t('Чаты в архиве')}</h3>
      <ul>
        {answer?.chats.map(({ bot, threadId, title, archivedAt }) => (
          <Row
            key={threadId}
            as="li"
            mark={<BotAvatar bot={bot} size={28} />}
            title={displayThreadTitle(title)}
            note={[bot.name, shortDateLabel(archivedAt ?? 0)].join(' · ')}
            actions={
              <Button size="sm" disabled={running !== null} onClick={() => open(bot.id, threadId)}>
                {t('Вернуть и открыть')}
              </Button>
            }
          />
        ))}
      </ul>
      {answer?.hasMore && <p className="archive676__note">{t('Остальные найдёт поиск.')}</p>}
      {problem && <FormError>{problem}</FormError>}
    </section>
  );
}
