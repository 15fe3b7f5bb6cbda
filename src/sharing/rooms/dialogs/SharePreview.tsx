/*
 * Turns the loaded messages, the start id and the redaction switch into preview lines and totals
 * through previewSharedChat. The component keeps neither choice itself: both go to the parent
 * through callbacks and come back as props, which recomputes the preview. The segmented control
 * switches between the whole chat and a start message, and in the second mode a click on a line
 * moves that start.
 */
import { Paperclip } from 'lucide-react';
import { useEffect, useMemo, useRef } from 'react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Segmented } from '../../../shell/kit/Segmented';
import { getDefaultStart, previewSharedChat } from './previewSharedChat';
import './SharePreview.css';

interface SharePreviewProps {
  messages: readonly Message[];
  /** Whether the engine has earlier messages that are not loaded. */
  hasMore: boolean;
  /**
   * May be empty, in which case a general label names the author of the bot's messages.
   */
  botName: string;
  /** Null shares the whole chat. */
  startId: string | null;
  /**
   * Receives null for the whole chat, otherwise the id of a clicked line or the default start.
   */
  onStartChange: (id: string | null) => void;
  hidesSecrets: boolean;
  onHidesSecretsChange: (hides: boolean) => void;
}

/** Previews a chat as the members of the room will see it, and selects its first shared message. */
export function SharePreview(props: SharePreviewProps) {
  const { messages, hasMore, botName, startId, onStartChange, hidesSecrets, onHidesSecretsChange } =
    props;
  const { t } = useI18n();
  const list = useRef<HTMLDivElement>(null);
  // Redaction goes over the whole shared part, so it is repeated only when one of these inputs
  // changes, not when the parent renders again because of typing in another field.
  const preview = useMemo(
    () => previewSharedChat(messages, startId, hidesSecrets),
    [messages, startId, hidesSecrets],
  );
  const isFullChat = startId === null;
  // The totals cover all shared messages that are loaded, while the list draws no more than the
  // last 40: a full chat of 60 counts 60 and shows 40 lines. A plus is added only for the full
  // chat, since a selected start is itself loaded and nothing before it is shared. With nothing
  // hidden the third entry is false and is filtered out before joining.
  const counts = [
    t('r20a.preview_msgs', { n: `${preview.messages}${isFullChat && hasMore ? '+' : ''}` }),
    t('r20a.preview_files', { n: preview.files }),
    preview.hidden > 0 && t('r20a.hidden_n', { n: preview.hidden }),
  ];

  // Starts at the newest messages. The empty dependency list limits this to the first mount;
  // otherwise selecting a start line would make the list jump away from it.
  useEffect(() => {
    if (list.current) list.current.scrollTop = list.current.scrollHeight;
  }, []);

  // A sender name on the message wins over the role. An empty one counts as missing because of ||.
  const getAuthor = ({ role, fromName }: Message) =>
    fromName || (role === 'user' ? t('r20a.you_label') : botName || t('r20a.kind_bot'));
  // For the full chat the lines are disabled and have no aria-pressed, as there is no start to
  // select. Otherwise the start line is the pressed one, and lines before it stay visible but are
  // styled as left out.
  return (
    <section className="r20a-preview" aria-labelledby="r20a-preview-title">
      <h3 id="r20a-preview-title">{t('r20a.preview')}</h3>
      <p className="r20a-note" data-r20a-preview-counts="">
        {counts.filter(Boolean).join(' · ')}
      </p>
      {messages.length > 0 && (
        <Segmented
          label={t('r20a.preview')}
          value={isFullChat ? 'all' : 'from'}
          options={[
            { value: 'all', label: t('r20a.share_all') },
            { value: 'from', label: t('r20a.share_from') },
          ]}
          onChange={(mode) => onStartChange(mode === 'all' ? null : getDefaultStart(messages))}
        />
      )}
      {!isFullChat && <p className="r20a-note">{t('r20a.pick_start')}</p>}
      <section
        ref={list}
        className="r20a-preview__list"
        aria-labelledby="r20a-preview-title"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard
        tabIndex={0}
      >
        {messages.length === 0 && <p className="r20a-note">{t('r20a.no_history')}</p>}
        {preview.lines.map(({ id, message, text, isIncluded }) => (
          <button
            key={id}
            type="button"
            className={isIncluded ? 'r20a-preview__line' : 'r20a-preview__line is-left-out'}
            aria-pressed={isFullChat ? undefined : id === startId}
            disabled={isFullChat}
            onClick={() => onStartChange(id)}
          >
            <strong>{getAuthor(message)}</strong>
            <span>{text || t('r20a.pmsg_empty')}</span>
            {message.attachments && message.attachments.length > 0 && (
              <small>
                <Paperclip aria-hidden="true" />
                {message.attachments.length}
              </small>
            )}
          </button>
        ))}
      </section>
      <label className="r20a-check">
        <input
          type="checkbox"
          checked={hidesSecrets}
          onChange={(event) => onHidesSecretsChange(event.target.checked)}
        />
        {t('r20a.hide_pii')}
      </label>
    </section>
  );
}
