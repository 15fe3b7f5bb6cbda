/*
 * Renders the button that opens a menu of actions for one message, the menu itself and, on
 * request, the raw Markdown below it. One state value both opens the menu and holds the toolbar
 * buttons found in the page at that moment, which are only searched for on phones. Choosing such
 * an entry clicks the real toolbar button, so its logic stays in one place. Copy actions share one
 * short-lived marker that turns icons into a check mark, while the raw view has its own state and
 * outlives the menu.
 */
import {
  Bookmark,
  Check,
  CodeXml,
  Copy,
  Ellipsis,
  GitBranch,
  Hash,
  type LucideIcon,
  Reply,
} from 'lucide-react';
import { useRef, useState } from 'react';
import { writeClipboardText } from '../../../content/clipboard';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { useMobileV4 } from '../../../shell/device/useMobileV4';
import { Button } from '../../../shell/kit/Button';
import { MenuEntry, MenuPanel } from '../../../shell/kit/MenuPanel';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import { getDisplayText } from '../../message/displayText';
import { clickSelector } from './clickSelector';
import { copyMessageMarkdown } from './copyMessageMarkdown';
import { replyToMessage } from './replyToMessage';

/** Message tools that do not fit into the toolbar on phones. */
interface MessageOverflowTools {
  /**
   * Holds a selector instead of the element, together with the saved state as it was when the menu
   * opened.
   */
  bookmark?: { selector: string; isSaved: boolean };
  fork?: { selector: string };
}

/**
 * Looks for the bookmark and fork buttons in the toolbar row of this message. A tool whose button
 * is not on the page gets no key in the result, so the menu shows no entry for it.
 */
function findMessageOverflowTools(messageId: string): MessageOverflowTools {
  // The id is put into a quoted attribute selector, so quotes or backslashes in it must be escaped
  // or the selector would break.
  const row = `[data-message-tools-r17c="${CSS.escape(messageId)}"]`;
  const bookmark = `${row} [data-bookmark-seq69]`;
  const fork = `${row} [data-fork-seq65]`;
  // This is undefined without a button and null without the attribute. The loose comparison below
  // leaves the bookmark out in both cases, while "false" still counts as a button that is not
  // pressed.
  const saved = document.querySelector(bookmark)?.getAttribute('aria-pressed');
  return {
    ...(saved != null && { bookmark: { selector: bookmark, isSaved: saved === 'true' } }),
    ...(document.querySelector(fork) && { fork: { selector: fork } }),
  };
}

interface RawMarkdownProps {
  messageId: string;
  text: string;
  /**
   * Comes from the parent, which shares one copy marker between this block and the menu.
   */
  isCopied: boolean;
  onCopy: () => void;
  onClose: () => void;
}

/** The Markdown source of a message. */
function RawMarkdown({ messageId, text, isCopied, onCopy, onClose }: RawMarkdownProps) {
  const { t } = useI18n();
  return (
    <div className="msg-r17c__raw" data-message-raw-r17c={messageId}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling text must be reachable by keyboard */}
      <pre tabIndex={0}>{text}</pre>
      <div>
        <Button variant="ghost" size="sm" onClick={onCopy}>
          {isCopied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
          {isCopied ? t('Скопировано ✓') : t('Скопировать Markdown')}
        </Button>
        <Button variant="ghost" size="sm" data-raw-close-r17c="" onClick={onClose}>
          {t('Скрыть исходный Markdown')}
        </Button>
      </div>
    </div>
  );
}

export interface MessageMoreMenuProps {
  message: Message;
  threadId: string;
  author: string;
  /**
   * Called after the user has chosen to reply to this message. Missing if replies are not
   * possible.
   */
  onPicked?: (() => void) | undefined;
}

/**
 * Names what was copied last. The menu button shows a check mark for each of these values, but the
 * raw Markdown block only reacts to "raw".
 */
type Copied = 'text' | 'id' | 'raw';

export function MessageMoreMenu({ message, threadId, author, onPicked }: MessageMoreMenuProps) {
  const { t } = useI18n();
  const isPhone = useMobileV4();
  const trigger = useRef<HTMLButtonElement>(null);
  /**
   * The tools that did not fit into the toolbar when the menu was opened. Null while the menu is
   * closed.
   */
  const [overflowTools, setOverflowTools] = useState<MessageOverflowTools | null>(null);
  // Kept apart from the menu state, so the raw Markdown stays visible after the menu closes.
  const [isRawShown, setIsRawShown] = useState(false);
  const [copied, showCopied] = useTransientValue<Copied>(1500);
  const { id } = message;
  // An empty text disables the two entries that need it and also hides an open raw Markdown block.
  // The message ID can still be copied.
  const text = getDisplayText(message);

  // The check mark appears only if the copy reports success. After a result of false nothing
  // changes on the screen.
  const copy = async (target: Copied, result: Promise<boolean>) => {
    if (await result) showCopied(target);
  };
  // A closed menu has null here, and the empty object lets both names become undefined.
  const { bookmark, fork } = overflowTools ?? {};

  // Builds one menu entry. The mark becomes a data attribute on it, with an empty value unless the
  // caller passes one, as the bookmark does with "saved" or "idle".
  const entry = (
    mark: `data-${string}`,
    text: string,
    Icon: LucideIcon,
    onClick: () => void,
    more: { value?: string; isDisabled?: boolean } = {},
  ) => (
    <MenuEntry
      icon={<Icon aria-hidden="true" />}
      label={text}
      dataAttributes={{ [mark]: more.value ?? '' }}
      isDisabled={more.isDisabled}
      onClick={onClick}
    />
  );
  // Serves as both the accessible name and the tooltip of the button.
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
        aria-expanded={overflowTools !== null}
        onMouseDown={preventFocusLoss}
        onClick={() =>
          setOverflowTools(overflowTools ? null : isPhone ? findMessageOverflowTools(id) : {})
        }
      >
        {copied ? <Check aria-hidden="true" /> : <Ellipsis aria-hidden="true" />}
      </button>
      {overflowTools && (
        <MenuPanel
          label={t('Действия с сообщением')}
          dataAttributes={{ 'data-message-menu-r17c': id }}
          trigger={trigger}
          onClose={() => setOverflowTools(null)}
        >
          {onPicked &&
            entry('data-menu-reply-r17c', t('Ответить на сообщение'), Reply, () => {
              // The reply target is set before onPicked runs, so the composer already has its
              // quote when the callback moves the focus there.
              replyToMessage(message, threadId, author);
              onPicked();
            })}
          {entry(
            'data-menu-copy-r17c',
            t('Скопировать сообщение'),
            Copy,
            () => copy('text', copyMessageMarkdown(text)),
            { isDisabled: !text },
          )}
          {bookmark &&
            entry(
              'data-menu-bookmark-mv4',
              bookmark.isSaved ? t('Убрать с полки находок') : t('Сохранить на полку находок'),
              Bookmark,
              () => clickSelector(bookmark.selector),
              { value: bookmark.isSaved ? 'saved' : 'idle' },
            )}
          {fork &&
            entry('data-menu-fork-mv4', t('Ответвить чат'), GitBranch, () =>
              clickSelector(fork.selector),
            )}
          {entry(
            'data-menu-raw-r17c',
            isRawShown ? t('Скрыть исходный Markdown') : t('Показать исходный Markdown'),
            CodeXml,
            () => setIsRawShown(!isRawShown),
            { isDisabled: !text },
          )}
          {entry('data-menu-copy-id-r17c', t('Скопировать ID сообщения'), Hash, () =>
            copy('id', writeClipboardText(id)),
          )}
        </MenuPanel>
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
