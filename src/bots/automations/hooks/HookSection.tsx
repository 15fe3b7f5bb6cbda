import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Row } from '../../../shell/kit/Row';
import { Skeleton } from '../../../shell/kit/Skeleton';
import { useAction } from '../../../shell/kit/useAction';
import { AutomationStatusMessage } from '../AutomationStatusMessage';
import type { HookList } from './useHookList';

export type HookKind = 'webhook' | 'app';

/** How tests and other tools find a part of a section. */
export const markOf = (kind: HookKind, part: string, value = '') => ({
  [`data-auto590-${kind}${part}`]: value,
});

/** Whether the form is open. Once it was closed, the button that opens it takes the focus. */
export type FormState = 'unused' | 'open' | 'closed';

interface HookSectionProps<Entry> {
  kind: HookKind;
  icon: ReactNode;
  title: string;
  /** What is loading. */
  loading: string;
  empty: string;
  newLabel: string;
  list: HookList<Entry>;
  form: FormState;
  /** Missing while there is no bot to wake. */
  onNew: (() => void) | undefined;
  showEntry: (entry: Entry) => ReactNode;
  /** Stands below the list: the form, and what came of it. */
  children: ReactNode;
}

/** A section of the automations with everything that wakes a bot in one way. */
export function HookSection<Entry>(props: HookSectionProps<Entry>) {
  const { kind, icon, title, loading, empty, newLabel, list, form, onNew, showEntry } = props;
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
            <small>{` · ${list.entries.length}`}</small>
          </span>
        </h3>
        {form !== 'open' && (
          <Button
            size="sm"
            autoFocus={form === 'closed'}
            disabled={!onNew}
            onClick={onNew}
            {...markOf(kind, '-new')}
          >
            <Plus size={14} aria-hidden="true" />
            {newLabel}
          </Button>
        )}
      </header>
      {list.isLoading && <Skeleton label={loading} lines={2} />}
      {list.isEmpty && <p className="auto590-empty">{empty}</p>}
      {list.entries.length > 0 && (
        <ul className="rows auto590-list">{list.entries.map(showEntry)}</ul>
      )}
      {props.children}
      <AutomationStatusMessage message={list.message} />
    </section>
  );
}

interface HookRowProps {
  kind: HookKind;
  hook: { id: string; name: string; enabled: boolean };
  /** What it waits for. */
  note?: string;
  problem?: string;
  /** The word for one that is switched on. */
  onWord: string;
  onToggle: () => Promise<unknown>;
  onTest: () => Promise<unknown>;
}

export function HookRow({ kind, hook, note, problem, onWord, onToggle, onTest }: HookRowProps) {
  const { t } = useI18n();
  const { id, name, enabled } = hook;
  // A second press while the first is on its way would take it back.
  const { run } = useAction();
  return (
    <Row
      as="li"
      {...markOf(kind, '', id)}
      title={<strong>{name}</strong>}
      aside={
        <Pill tone={enabled ? 'success' : 'muted'}>{enabled ? onWord : t('r20a.bot_paused')}</Pill>
      }
      note={note}
      facts={problem && <span className="auto590-problem">{problem}</span>}
      actions={
        <>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => run('toggle', onToggle)}
            {...markOf(kind, '-toggle')}
          >
            {enabled ? t('r20a.pause') : t('Включить')}
          </Button>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => run('test', onTest)}
            {...markOf(kind, '-test')}
          >
            {t('seq88.test')}
          </Button>
        </>
      }
    />
  );
}
