/*
 * Shows the text a bot had written before it was stopped, with a badge, a copy button and, where
 * allowed, a button to continue. The component keeps only the short-lived copy marker itself. The
 * partial answer and the decision whether it can continue come from the parent.
 */
import { Check, Copy, Play } from 'lucide-react';
import type { ReactNode } from 'react';
import { MessageMarkdown } from '../../../content';
import { useI18n } from '../../../i18n/I18nProvider';
import type { StoppedPartial } from '../../../shell/engineState/types';
import { Button } from '../../../shell/kit/Button';
import { MessageTime } from '../../message/MessageTime';
import { copyMessageMarkdown } from './copy/copyMessageMarkdown';
import { useTransientValue } from './copy/useTransientValue';
import './reasoning/stopped.css';

export interface StoppedAnswerProps {
  /**
   * Its text is used twice: rendered as Markdown in the message and passed on as source when
   * copying.
   */
  partial: StoppedPartial;
  /** The bot's name stands above already. */
  isContinued?: boolean;
  /** The bot's picture. */
  mark: ReactNode;
  author: string;
  /**
   * Controls only whether the continue button is rendered. onContinue has to be passed either way.
   */
  canContinue: boolean;
  onContinue: () => void;
}

/** What the bot had written when it was stopped. */
export function StoppedAnswer(props: StoppedAnswerProps) {
  // isContinued only adds a class to the article. The author's name is still rendered, so hiding
  // it is left to the styles.
  const { partial, isContinued, mark, author, canContinue, onContinue } = props;
  const { t } = useI18n();
  // There is just one thing to copy here, so a single value is enough. It is passed the same 1500
  // as in the message menu.
  const [copied, showCopied] = useTransientValue<'copy'>(1500);
  const copy = async () => {
    // A failed copy leaves the label and icon as they are.
    if (await copyMessageMarkdown(partial.text)) showCopied('copy');
  };
  // Used for the visible text and the accessible name, so both change together after copying. The
  // tooltip stays the same.
  const copyLabel = copied ? t('Скопировано') : t('Копировать');
  return (
    <article
      className={`message message--assistant message--stopped-seq65${isContinued ? ' is-continued' : ''}`}
      data-stopped-seq65={partial.id}
    >
      {mark}
      <div className="message-content">
        <span className="message-author">{author}</span>
        <MessageMarkdown text={partial.text} />
        <div className="stopped-seq65__row" data-find590-skip>
          <span className="stopped-seq65__badge" role="status">
            {t('Остановлено')}
          </span>
          <Button
            variant="ghost"
            size="sm"
            aria-label={copyLabel}
            title={t('Копировать')}
            onClick={copy}
          >
            {copied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
            {copyLabel}
          </Button>
          {canContinue && (
            <Button size="sm" data-stopped-continue-seq65="" onClick={onContinue}>
              <Play aria-hidden="true" />
              {t('Продолжить')}
            </Button>
          )}
        </div>
        <MessageTime at={partial.at} />
      </div>
    </article>
  );
}
