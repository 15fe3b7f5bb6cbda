import { useMemo } from 'react';
import type { Message } from '../../engine/records/types';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import type { LiveDraft } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import {
  type ToolActivityMode,
  toolActivityModeFor,
  useToolActivityMode,
} from '../activity/toolMode';
import { useChat } from '../ChatParts';
import { isDraftShown } from './chooseRenderer';
import { type FeedRow, feedRows } from './feedRows';

const separator = '\n';

/** One text for all drafts on screen, so that a growing answer changes nothing here. */
const joinDraftKeys = (drafts: LiveDraft[]) =>
  drafts
    .filter((draft) => isDraftShown(draft.text))
    .map((draft) => draft.key)
    .join(separator);

/** The user's choice, as far as this device has room for it. */
export function useChatToolMode(): ToolActivityMode {
  return toolActivityModeFor(useToolActivityMode(), useDeviceProfile().capabilities);
}

/** The rows for the messages that stand in the page and for the answers that still grow. */
export function useFeedRows(messages: Message[]): FeedRow[] {
  const { engine } = useChat();
  const mode = useChatToolMode();
  const thread = useStore(engine, (state) => state.selectedMessages);
  const hasEarlier = useStore(engine, (state) => state.selectedHasEarlier);
  const drafts = useStore(engine, (state) => joinDraftKeys(state.selectedStream));
  const stopped = useStore(engine, (state) => state.selectedStoppedSeq65);
  return useMemo(() => {
    const draftKeys = drafts ? drafts.split(separator) : [];
    return feedRows({ messages, thread, hasEarlier, draftKeys, stopped, mode, now: Date.now() });
  }, [messages, thread, hasEarlier, drafts, stopped, mode]);
}
