import { useEffect } from 'react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { useChat } from '../../ChatParts';
import { getModelSelection } from '../../readiness/readModels';
import {
  findMessageToAnswer,
  getSuggestedReplies,
  getSuggestionKey,
  loadSuggestion,
  suggestionCache,
} from './suggestions';
import '../../activity/activity.css';
import './SuggestedReplies.css';

export interface SuggestedRepliesProps {
  botId: string;
  threadId: string;
  messages: Message[];
  busy: boolean;
  onPick: (text: string) => void;
}

export function SuggestedReplies(props: SuggestedRepliesProps) {
  const { engine } = useWorkspace();
  const { botId, threadId, messages, busy, onPick } = props;
  const { t, language } = useI18n();
  const { composer } = useChat();
  const draft = useStore(composer, (state) => state.drafts[threadId] ?? '');
  const anchor = busy ? undefined : findMessageToAnswer(messages);
  const anchorId = anchor?.id;
  // Suggestions are cached by account, because those of the practice bot do not suit a real
  // model.
  const account = useStore(engine, (state) => getModelSelection(state)?.instanceId);
  const suggested = useStore(suggestionCache, ({ texts }) =>
    texts.get(getSuggestionKey(threadId, anchorId ?? '', account)),
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: another `language` needs other suggestions
  useEffect(() => {
    if (anchorId) void loadSuggestion(engine.api, botId, threadId, anchorId, account);
  }, [engine, botId, threadId, anchorId, account, language]);

  const replies = anchor ? getSuggestedReplies(anchor, suggested ?? null) : [];
  // Clicking a suggestion replaces the draft, so suggestions are hidden while the draft contains
  // the user's own text.
  const isTyped = draft.trim() !== '' && !replies.includes(draft);
  if (replies.length === 0 || isTyped) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has only buttons
    <div
      role="group"
      className="suggest-r12"
      data-suggest-r12={anchorId}
      aria-label={t('Варианты ответа')}
    >
      {replies.map((reply) => (
        <button
          key={reply}
          type="button"
          className="agent-chip"
          data-suggest-r12-chip={reply}
          title={t('Вставить в поле сообщения')}
          onClick={() => onPick(reply)}
        >
          <span>{reply}</span>
        </button>
      ))}
    </div>
  );
}
