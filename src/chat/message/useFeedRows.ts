import { useMemo } from 'react';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import type { LiveDraft } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import {
  type ToolActivityMode,
  toolActivityModeFor,
  useToolActivityMode,
} from '../activity/toolMode';
import { useChat } from '../ChatParts';
import { isDraftVisible } from './chooseRenderer';
import { buildFeedRows, type FeedRow } from './feedRows';

const separator = '\n';

/**
 * Joins the keys of the visible drafts to one string. A growing answer does not change this
 * string, so it causes no render.
 */
const joinDraftKeys = (drafts: LiveDraft[]) =>
  drafts
    .filter((draft) => isDraftVisible(draft.text))
    .map((draft) => draft.key)
    .join(separator);

/** The tool activity mode that the user has chosen, limited by what the device supports. */
export function useEffectiveToolMode(): ToolActivityMode {
  return toolActivityModeFor(useToolActivityMode(), useDeviceProfile().capabilities);
}

/** Returns the feed rows for these messages and for the answers that are being written. */
export function useFeedRows(messages: Message[]): FeedRow[] {
  const { t } = useI18n();
  const { engine } = useChat();
  const mode = useEffectiveToolMode();
  const thread = useStore(engine, (state) => state.selectedMessages);
  const hasEarlier = useStore(engine, (state) => state.selectedHasEarlier);
  const drafts = useStore(engine, (state) => joinDraftKeys(state.selectedStream));
  const stopped = useStore(engine, (state) => state.selectedStoppedSeq65);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `t` is new in another time zone, where the days begin at other times
  return useMemo(() => {
    const draftKeys = drafts ? drafts.split(separator) : [];
    return buildFeedRows({
      messages,
      thread,
      hasEarlier,
      draftKeys,
      stopped,
      mode,
      now: Date.now(),
    });
  }, [messages, thread, hasEarlier, drafts, stopped, mode, t]);
}
