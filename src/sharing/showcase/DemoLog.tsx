/*
 * Renders the conversation of a bot demo as a scrolling log: a greeting, starter buttons while
 * nothing has been sent, then an entry for each message. The state of the conversation comes from
 * `demo`, and both the starters and the card buttons put their label back into it through
 * `demo.send`. While an answer is on its way, the last message also serves as the progress
 * display.
 */
import { useEffect, useRef } from 'react';
import { MessageMarkdown } from '../../content/markdown/MessageMarkdown';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { stickToBottom } from '../../shell/kit/stickToBottom';
import type { DemoMessage } from './demoState';
import type { Demo } from './useDemo';

/** The messages of a demo. */
export function DemoLog({ demo, title }: { demo: Demo; title: string }) {
  const { t } = useI18n();
  const { messages, phase, isSending, isOpen, left, starters, send } = demo;
  const log = useRef<HTMLDivElement>(null);
  const count = messages.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to each new message, even if the user has scrolled up
  useEffect(() => {
    // Returning `stop` makes it the cleanup of the effect, so the previous sticking ends before
    // the next message starts its own, and also on unmount. Text that grows inside an existing
    // message leaves `count` as it is and does not run this again.
    if (log.current) return stickToBottom(log.current).stop;
  }, [count]);
  const greeting = 'Привет! Я {value0}. Напишите задачу — покажу результат прямо здесь.';
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard
    <div ref={log} className="r19-demo__log" role="log" aria-live="off" tabIndex={0}>
      <div>
        <p className="r19-demo__bubble">{t(greeting, { value0: title })}</p>
        {count === 0 && isOpen && left > 0 && (
          <div className="r19-demo__buttons">
            {starters.map((starter) => (
              <Button key={starter} size="sm" onClick={() => send(starter)}>
                {starter}
              </Button>
            ))}
          </div>
        )}
        {messages.map((message, index) => {
          // While sending with 3 messages, index 2 gets the phase or the fallback text, and
          // indexes 0 and 1 get an empty string, which marks them as complete. Once the last
          // message has text, the phase moves to the line below the messages.
          const isLast = index === count - 1;
          return (
            <DemoBubble
              // biome-ignore lint/suspicious/noArrayIndexKey: messages are only added at the end
              key={index}
              message={message}
              placeholder={isLast && isSending ? phase || t('Думает…') : ''}
              demo={demo}
            />
          );
        })}
        {isSending && phase && messages.at(-1)?.text && <p className="r19-demo__phase">{phase}</p>}
      </div>
    </div>
  );
}

interface DemoBubbleProps {
  message: DemoMessage;
  /** Shown until the answer starts. Empty for complete answers. */
  placeholder: string;
  demo: Demo;
}

function DemoBubble({ message, placeholder, demo }: DemoBubbleProps) {
  // A bot message with neither text nor placeholder shows just its card, if it has one.
  const { role, text, card } = message;
  return (
    <>
      {role === 'user' && <p className="r19-demo__bubble is-mine">{text}</p>}
      {role === 'bot' && text && (
        <MessageMarkdown text={text} streamingSeq58={placeholder !== ''} />
      )}
      {role === 'bot' && !text && placeholder && <p className="r19-demo__phase">{placeholder}</p>}
      {card && (
        <div className="r19-demo__card">
          <strong>{card.title}</strong>
          <div className="r19-demo__buttons">
            {card.buttons.map((label) => (
              <Button
                key={label}
                size="sm"
                disabled={demo.isSending || demo.left === 0}
                onClick={() => demo.send(label)}
              >
                {label}
              </Button>
            ))}
          </div>
        </div>
      )}
    </>
  );
}
