import { Bookmark, Check, CodeXml, Copy, Ellipsis, GitBranch, Hash, Reply } from 'lucide-react';
import { useRef, useState } from 'react';
import { writeClipboardText } from '../../../content/clipboard';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { useMobileV4 } from '../../../shell/device/useMobileV4';
import { shownText } from '../../message/shownText';
import { copyMessageMarkdown } from './copy/copyMessageMarkdown';
import { useTransientValue } from './copy/useTransientValue';
import { keepFocus } from './keepFocus';
import { clickSelector } from './menu/clickSelector';
import { type FoldedTools, findFoldedTools } from './menu/foldedTools';
import { MessageMenu, type MessageMenuItem } from './menu/MessageMenu';
import { RawMarkdown } from './menu/RawMarkdown';
import { replyToMessage } from './replies/replyToMessage';

export interface MessageMoreMenuProps {
  message: Message;
  threadId: string;
  author: string;
  onPicked: () => void;
}

type Copied = 'text' | 'id' | 'raw';

export function MessageMoreMenu({ message, threadId, author, onPicked }: MessageMoreMenuProps) {
  const { t } = useI18n();
  const isPhone = useMobileV4();
  const trigger = useRef<HTMLButtonElement>(null);
  /** What the row had to fold away when the menu was opened; null while it is closed. */
  const [folded, setFolded] = useState<FoldedTools | null>(null);
  const [isRawShown, setIsRawShown] = useState(false);
  const [copied, showCopied] = useTransientValue<Copied>(1500);
  const { id } = message;
  const text = shownText(message);

  const close = (returnsFocus = true) => {
    setFolded(null);
    if (returnsFocus) trigger.current?.focus({ preventScroll: true });
  };
  const copy = async (what: Copied, writing: Promise<boolean>) => {
    if (await writing) showCopied(what);
  };
  const { bookmark, fork } = folded ?? {};

  const listItems = (): (MessageMenuItem | undefined)[] => [
    {
      mark: ['data-menu-reply-r17c', ''],
      label: t('Ответить'),
      Icon: Reply,
      onClick: () => {
        close(false);
        replyToMessage(message, threadId, author);
        onPicked();
      },
    },
    {
      mark: ['data-menu-copy-r17c', ''],
      label: t('Скопировать сообщение'),
      Icon: Copy,
      isDisabled: !text,
      onClick: () => {
        void copy('text', copyMessageMarkdown(text));
        close();
      },
    },
    bookmark && {
      mark: ['data-menu-bookmark-mv4', bookmark.isSaved ? 'saved' : 'idle'],
      label: bookmark.isSaved ? t('Убрать с полки находок') : t('Сохранить на полку находок'),
      Icon: Bookmark,
      onClick: () => {
        clickSelector(bookmark.selector);
        close();
      },
    },
    fork && {
      mark: ['data-menu-fork-mv4', ''],
      label: t('Ответвить чат'),
      Icon: GitBranch,
      onClick: () => {
        close(false);
        clickSelector(fork.selector);
      },
    },
    {
      mark: ['data-menu-raw-r17c', ''],
      label: isRawShown ? t('Скрыть исходный Markdown') : t('Показать исходный Markdown'),
      Icon: CodeXml,
      isDisabled: !text,
      onClick: () => {
        setIsRawShown(!isRawShown);
        close();
      },
    },
    {
      mark: ['data-menu-copy-id-r17c', ''],
      label: t('Скопировать ID сообщения'),
      Icon: Hash,
      onClick: () => {
        void copy('id', writeClipboardText(id));
        close();
      },
    },
  ];

  const label = t('Ещё действия с сообщением');
  return (
    <>
      <button
        ref={trigger}
        type="button"
        className="msg-r17c__btn"
        data-message-more-r17c={id}
        aria-label={label}
        title={label}
        aria-haspopup="menu"
        aria-expanded={folded !== null}
        {...keepFocus}
        onClick={() => (folded ? close() : setFolded(isPhone ? findFoldedTools(id) : {}))}
      >
        {copied ? <Check aria-hidden="true" /> : <Ellipsis aria-hidden="true" />}
      </button>
      {folded && (
        <MessageMenu
          messageId={id}
          items={listItems().filter((item) => item !== undefined)}
          trigger={trigger}
          onClose={close}
        />
      )}
      {isRawShown && text && (
        <RawMarkdown
          messageId={id}
          text={text}
          isCopied={copied === 'raw'}
          onCopy={() => copy('raw', writeClipboardText(text))}
          onClose={() => setIsRawShown(false)}
        />
      )}
    </>
  );
}
