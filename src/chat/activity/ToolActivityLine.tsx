/*
 * Renders the steps of a turn as one button with their count, a short summary, the time spent and
 * an error mark, and unfolds them into a list on a click. The summary is built from the steps that
 * did not fail; if it comes out empty, the description of the last step takes its place. The rows
 * of the list use that same description, with a subject below it where the step has one.
 */
import { ChevronRight, SquareTerminal } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useChat } from '../ChatParts';
import { StatusIcon } from './StatusIcon';
import { stepsLabel, summarizeSteps } from './stepLabels';
import { humanizeStepTitle, messageStepSubject } from './toolText';
import { formatDuration, getStepsDuration } from './turnActivity/durations';
import './activity.css';
import './toolViews.css';

export interface ToolActivityLineProps {
  items: Message[];
}

const getActivityName = ({ activity }: Message) => activity?.name ?? '';
/**
 * The tool name wins over the activity name. A message with the activity "bash · ls" and no tool
 * yields "bash · ls", one with neither yields an empty string.
 */
const getToolName = (message: Message) => message.tool?.name ?? getActivityName(message);

/**
 * An empty text is returned as it is, and React renders nothing for it, so no blank paragraph
 * appears.
 */
const StepSubject = ({ text }: { text: string }) =>
  text && <p className="tool-line831__subject">{text}</p>;

/** The steps of a turn, collapsed to one line. */
export function ToolActivityLine({ items }: ToolActivityLineProps) {
  const { t, language } = useI18n();
  const { engine } = useChat();
  const [isOpen, setIsOpen] = useState(false);
  // The messages before these steps never change, so the component reads them without
  // subscribing.
  const workedMs = useMemo(
    () => getStepsDuration(engine.get().selectedMessages, items),
    [engine, items],
  );
  const hasFailed = items.some(({ activity }) => activity?.failed);
  // Failed steps are kept out of the summary, which would otherwise present them as work done.
  const succeeded = items.filter(({ activity }) => !activity?.failed);
  /** Many names of steps sound as if something were done. */
  const describe = (item: Message | undefined) => {
    const title = humanizeStepTitle(item && getActivityName(item), language);
    return item?.activity?.failed ? `${t('Ошибка')}: ${title}` : title;
  };
  const summary = summarizeSteps(succeeded.map(getToolName), language) || describe(items.at(-1));
  // Taken from the first step, so the id stays the same while steps are appended. An empty list
  // gets the suffix "x".
  const listId = `activity-run831-${items[0]?.id ?? 'x'}`;
  return (
    <div
      className={hasFailed ? 'tool-line831 has-error' : 'tool-line831'}
      data-tool-activity-run
      data-tool-activity-count={items.length}
    >
      <button
        type="button"
        className="tool-line831__pill"
        aria-expanded={isOpen}
        aria-controls={listId}
        onClick={() => setIsOpen(!isOpen)}
      >
        <SquareTerminal aria-hidden="true" />
        <span className="tool-line831__count">{stepsLabel(items.length, language)}</span>
        {summary && <span className="tool-line831__summary">{summary}</span>}
        {workedMs >= 1000 && (
          <span className="tool-line831__time">{formatDuration(workedMs, language === 'ru')}</span>
        )}
        {hasFailed && <StatusIcon status="error" label={t('Ошибка')} />}
        <ChevronRight className="activity-chevron" aria-hidden="true" />
      </button>
      {isOpen && (
        <ol id={listId} className="tool-line831__list">
          {items.map((item) => {
            // There are only two outcomes here: whatever is not marked as failed counts as a
            // success, even an item without an activity.
            const status = item.activity?.failed ? 'error' : 'success';
            return (
              <li key={item.id} data-status={status}>
                <StatusIcon status={status} />
                <div>
                  {describe(item)}
                  <StepSubject text={messageStepSubject(item)} />
                </div>
              </li>
            );
          })}
        </ol>
      )}
    </div>
  );
}
