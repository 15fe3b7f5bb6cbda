/*
 * Draws the layout that the webhook and app trigger lists have in common. TriggerSection takes a
 * list whose state decides between placeholder, empty text and rows, and leaves each row to
 * renderEntry and the form to its children. TriggerRow is the usual content of renderEntry and
 * handles the clicks for switching and testing. Neither sends requests itself: the parent passes
 * callbacks and reports results through the message of the list.
 */
import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Row } from '../../../shell/kit/Row';
import { Skeleton } from '../../../shell/kit/Skeleton';
import { useAction } from '../../../shell/kit/useAction';
import { refuseOnLimitedDevice } from '../../../shell/screens/missingRights';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { AutomationStatusMessage } from '../AutomationStatusMessage';
import type { TriggerList } from './useTriggerList';
import './TriggerSection.css';

/**
 * Becomes part of attribute names: "app" with the part "-event" gives data-auto590-app-event. The
 * tests select elements by these names, so a renamed kind has to be changed there too.
 */
export type TriggerKind = 'webhook' | 'app';

/** Creates the data attribute by which tests and other tools find an element. */
export const createDataAttribute = (kind: TriggerKind, part: string, value = '') => ({
  [`data-auto590-${kind}${part}`]: value,
});

/**
 * Whether the form for a new trigger is open. "closed" means that it was open before: the button
 * that opens it then gets the focus.
 */
export type FormState = 'unused' | 'open' | 'closed';

/**
 * Generic over the entry, since this component never looks inside one. It only counts the entries
 * and hands them to renderEntry, which therefore has to set the key of each row.
 */
interface TriggerSectionProps<Entry> {
  kind: TriggerKind;
  icon: ReactNode;
  title: string;
  loadingLabel: string;
  emptyText: string;
  newLabel: string;
  list: TriggerList<Entry>;
  form: FormState;
  /** Undefined if there is no bot that the trigger could start. */
  onNew: (() => void) | undefined;
  renderEntry: (entry: Entry) => ReactNode;
  children: ReactNode;
}

export function TriggerSection<Entry>(props: TriggerSectionProps<Entry>) {
  const { kind, icon, title, loadingLabel, emptyText, newLabel, list, form, onNew, renderEntry } =
    props;
  const { engine } = useWorkspace();
  // The count waits for isLoaded, so a list that hasn't loaded doesn't claim to have 0 entries.
  // The button is removed while the form is open; when it is mounted again as "closed", autoFocus
  // returns the focus to it. A truthy result of refuseOnLimitedDevice stops the click before
  // onNew.
  return (
    <section
      className="auto590-section"
      data-auto590-webhooks={kind === 'webhook' ? '' : undefined}
      data-auto590-apptriggers={kind === 'app' ? '' : undefined}
    >
      <header>
        <h3>
          {icon}
          <span>
            {title}
            {list.isLoaded && <small>{` · ${list.entries.length}`}</small>}
          </span>
        </h3>
        {form !== 'open' && (
          <Button
            size="sm"
            autoFocus={form === 'closed'}
            disabled={!onNew}
            onClick={() => refuseOnLimitedDevice(engine) || onNew?.()}
            {...createDataAttribute(kind, '-new')}
          >
            <Plus size={14} aria-hidden="true" />
            {newLabel}
          </Button>
        )}
      </header>
      {list.isLoading && <Skeleton label={loadingLabel} lines={2} />}
      {list.isEmpty && <p className="auto590-empty">{emptyText}</p>}
      {list.entries.length > 0 && (
        <ul className="rows auto590-list">{list.entries.map(renderEntry)}</ul>
      )}
      {props.children}
      <AutomationStatusMessage message={list.message} />
    </section>
  );
}

interface TriggerRowProps {
  kind: TriggerKind;
  /**
   * Just the fields that a row needs, so triggers of both kinds fit.
   */
  trigger: { id: string; name: string; enabled: boolean };
  /** The events that the trigger reacts to. */
  note?: string;
  /**
   * An empty string shows nothing, just like a missing value.
   */
  problem?: string;
  enabledLabel: string;
  /**
   * Must settle when the request has ended, because useAction needs the promise to know how long
   * to ignore further clicks.
   */
  onToggle: () => Promise<unknown>;
  onTest: () => Promise<unknown>;
}

/**
 * Shows one trigger with its state and two actions. The pill names the current state, while the
 * first button names the change: an enabled trigger has the pill for enabled and a button to pause
 * it.
 */
export function TriggerRow({
  kind,
  trigger,
  note,
  problem,
  enabledLabel,
  onToggle,
  onTest,
}: TriggerRowProps) {
  const { t } = useI18n();
  const { id, name, enabled } = trigger;
  // Ignores a second click while a request is running. It would undo the first one.
  const { run } = useAction();
  // The row carries the trigger id as the value of its attribute, as in data-auto590-webhook="w",
  // while the buttons have attributes without a value.
  return (
    <Row
      as="li"
      {...createDataAttribute(kind, '', id)}
      title={<strong>{name}</strong>}
      aside={
        <Pill tone={enabled ? 'success' : 'muted'}>
          {enabled ? enabledLabel : t('r20a.bot_paused')}
        </Pill>
      }
      note={note}
      facts={problem && <span className="auto590-problem">{problem}</span>}
      actions={
        <>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => run('toggle', onToggle)}
            {...createDataAttribute(kind, '-toggle')}
          >
            {enabled ? t('r20a.pause') : t('Включить')}
          </Button>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => run('test', onTest)}
            {...createDataAttribute(kind, '-test')}
          >
            {t('seq88.test')}
          </Button>
        </>
      }
    />
  );
}
