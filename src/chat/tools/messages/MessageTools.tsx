import { GitBranch, Pencil, RefreshCw } from 'lucide-react';
import { useRef } from 'react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import './toolRow.css';

export interface MessageToolsProps {
  message: Message;
  /** True while the bot answers or a message is being edited. The tools are hidden then. */
  busy: boolean;
  onEdit?: () => void;
  onRegenerate?: () => void;
  onFork?: () => void;
}

/**
 * Ignores further clicks for this time, so that a double click does not start two answers or two
 * threads.
 */
const CLICK_GUARD_MS = 800;

export function MessageTools({ message, busy, onEdit, onRegenerate, onFork }: MessageToolsProps) {
  const { t } = useI18n();
  const blockedUntil = useRef(0);
  if (busy || !(onEdit || onRegenerate || onFork)) return null;

  const ignoreDoubleClick = (act: () => void) => () => {
    const now = performance.now();
    if (now < blockedUntil.current) return;
    blockedUntil.current = now + CLICK_GUARD_MS;
    act();
  };
  const tools = [
    {
      act: onEdit,
      name: 'data-edit-seq65-open',
      label: t('Изменить и отправить снова'),
      Icon: Pencil,
    },
    {
      act: onRegenerate,
      name: 'data-regenerate-seq65',
      label: t('Перегенерировать'),
      Icon: RefreshCw,
    },
    { act: onFork, name: 'data-fork-seq65', label: t('Ответвить чат'), Icon: GitBranch },
  ];
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has only buttons
    <span role="group" className="message-tools-seq65" data-message-tools-seq65={message.id}>
      {tools.map(
        ({ act, name, label, Icon }) =>
          act && (
            <button
              key={name}
              type="button"
              className="msg-r17c__btn"
              {...{ [name]: '' }}
              aria-label={label}
              title={label}
              onMouseDown={preventFocusLoss}
              onClick={act === onEdit ? act : ignoreDoubleClick(act)}
            >
              <Icon aria-hidden="true" />
            </button>
          ),
      )}
    </span>
  );
}
