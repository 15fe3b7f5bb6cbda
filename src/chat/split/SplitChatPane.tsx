/*
 * Puts together the second chat: a header with a picker for the bot and thread, the feed, and a
 * composer or a read-only note. `SplitChatPane` derives an engine view for its thread and provides
 * it as the workspace engine, so that components below work on this thread and not on the one in
 * the main chat. Which thread is shown is decided by the parent, and the picker only reports a
 * choice through `onTarget`. The feed and the composer share the `follower` ref.
 */
import { X } from 'lucide-react';
import { useEffect, useMemo, useRef } from 'react';
import { ChatMascot } from '../../bots/avatar/ChatMascot';
import { PageChatContext } from '../../content/chatContexts';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { SelectBox } from '../../shell/kit/SelectBox';
import type { BottomFollower } from '../../shell/kit/stickToBottom';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace, WorkspaceContext } from '../../shell/screens/useWorkspace';
import { Announcer } from '../screen/Announcer';
import { engineForThread, keepThreadLoaded } from './engineForThread';
import { PaneComposer } from './PaneComposer';
import { PaneFeed } from './PaneFeed';
import type { PaneParts } from './paneParts';
import {
  formatSplitOptionValue,
  parseSplitOptionValue,
  type SplitTarget,
  splitThreadOptions,
} from './splitTargets';
import './SplitChatPane.css';

function ThreadPicker({
  parts,
  onTarget,
}: {
  parts: PaneParts;
  onTarget: (to: SplitTarget) => void;
}) {
  const { t } = useI18n();
  const { view, target } = parts;
  const bots = useStore(view, (state) => state.bots);
  const botName = useStore(view, (state) => state.selectedBot?.name) || '…';
  const title = useStore(view, (state) => state.selectedTask?.title) || t('Второй чат');
  const value = formatSplitOptionValue(target);
  const options = splitThreadOptions(bots, t('Основной'));
  // A thread can be missing from the options, for example before the bots are loaded. It then gets
  // an option of its own, because a select needs an option that matches its value to display it.
  const isListed = options.some((option) => option.value === value);
  return (
    <SelectBox
      toolbarClass="split-pane-seq70__picker"
      aria-label={t('Выберите бота и чат')}
      value={value}
      onChange={(event) => {
        // A value that cannot be parsed into a target is ignored, and the current thread stays.
        const next = parseSplitOptionValue(event.target.value);
        if (next) onTarget(next);
      }}
    >
      {!isListed && <option value={value}>{`${botName} · ${title}`}</option>}
      {options.map((option) => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
    </SelectBox>
  );
}

interface SplitChatPaneProps {
  target: SplitTarget;
  onTarget: (target: SplitTarget) => void;
  onClose: () => void;
  isSameChat: boolean;
}

/** A complete second chat next to the main one. */
export function SplitChatPane({ target, onTarget, onClose, isSameChat }: SplitChatPaneProps) {
  const { t } = useI18n();
  // This reads the workspace from outside the pane, because the provider with the replaced engine
  // is rendered further down.
  const workspace = useWorkspace();
  const { engine } = workspace;
  const { botId, threadId } = target;
  // Depends on the two ids and not on `target`, so a new target object with the same ids keeps
  // `parts` as it is. Otherwise the loading effect below would restart and every memoized message
  // would render again.
  const parts = useMemo<PaneParts>(() => {
    const selection = { botId, threadId };
    return { view: engineForThread(engine, selection), target: selection };
  }, [engine, botId, threadId]);
  // Components inside the pane use the pane's thread as the selected one.
  const paneWorkspace = useMemo(() => ({ ...workspace, engine: parts.view }), [workspace, parts]);
  // Unlike `paneWorkspace`, this context pairs the pane's thread with the engine of the outer
  // workspace.
  const chat = useMemo(() => ({ threadId, engine }), [threadId, engine]);
  const bot = useStore(parts.view, (state) => state.selectedBot);
  const importedFrom = useStore(parts.view, (state) => state.selectedTask?.importedFrom);
  // `PaneFeed` fills this ref when it mounts. It is null before that, hence the optional call
  // after a send.
  const follower = useRef<BottomFollower>(null);
  // The returned value serves as the effect's cleanup, so loading for the old thread ends when
  // `parts` changes or the pane closes.
  useEffect(() => keepThreadLoaded(parts.view, parts.target), [parts]);

  // The thread id is the feed's key, so choosing another thread mounts a new feed with its own
  // scroll position and bottom follower. An imported chat can only be read, so a note replaces its
  // composer.
  return (
    <WorkspaceContext value={paneWorkspace}>
      <section
        className="split-pane-seq70"
        aria-label={t('Второй чат')}
        data-split-pane-seq70=""
        data-pane-thread-seq70={threadId}
      >
        <header className="split-pane-seq70__head">
          {bot && <ChatMascot bot={bot} size={28} />}
          <ThreadPicker parts={parts} onTarget={onTarget} />
          <IconButton label={t('Закрыть разделение экрана')} onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </header>
        {isSameChat && (
          <p className="split-pane-seq70__note" role="note">
            {t('Тот же чат, что и слева')}
          </p>
        )}
        <PageChatContext value={chat}>
          <PaneFeed key={threadId} parts={parts} isSameChat={isSameChat} follower={follower} />
        </PageChatContext>
        {importedFrom ? (
          <p className="split-pane-seq70__note" role="note">
            {t('Этот чат перенесён из {value0}, здесь его можно читать.', { value0: importedFrom })}
          </p>
        ) : (
          <PaneComposer target={parts.target} onSend={() => follower.current?.scrollToBottom()} />
        )}
        {!isSameChat && <Announcer />}
      </section>
    </WorkspaceContext>
  );
}
