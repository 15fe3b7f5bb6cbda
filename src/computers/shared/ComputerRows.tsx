/*
 * Draws computers as a list, where a row combines an icon, title, status, notes and action
 * buttons. One `useComputerActions` object is created for the whole list and handed to the rows,
 * so they share the running action, the open question and the notes, and compare its ids with
 * their own. Disconnecting a user's own hardware takes two steps: the button opens a question in
 * `actions`, and `Confirmation` then calls `revoke` or closes the question. With `choice` given,
 * the row itself also becomes a toggle button that reports its computer id to the parent.
 */
import { Cloud, Globe, Laptop, type LucideIcon, Server, SlidersHorizontal } from 'lucide-react';
import type { MouseEvent } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';
import { SelectedCheck } from '../../shell/kit/SelectedCheck';
import { useListFocus } from '../../shell/kit/useListFocus';
import { loadScreen } from '../../shell/screens/Screen';
import { ComputerStatusPill, StatusChip } from './ComputerStatusPill';
import {
  type ComputerRecord,
  type ComputerType,
  computerRowTitle,
  isOwnHardware,
} from './computerRecord';
import { computerStatusBadge, computerStatusLine } from './computerStatus';
import { openComputersView } from './openComputersView';
import { useComputerActions } from './useComputerActions';

/**
 * Typed as a full `Record`, so a new computer type does not compile until it has an icon here.
 */
const icons: Record<ComputerType, LucideIcon> = {
  byo_vps: Server,
  cloud_browser: Globe,
  personal_bridge: Laptop,
  cloud_computer: Cloud,
};

/** If this is passed, the user can select one of the rows. */
interface ComputerSelection {
  /**
   * The id of the selected computer, or undefined if none of these rows is selected.
   */
  chosen: string | undefined;
  /**
   * Compared with the computer ids to show one row as busy. The parent may pass the key of some
   * other control here, which then matches no row.
   */
  saving: string | null;
  isBusy: boolean;
  onChoose: (computerId: string) => void;
}

interface ComputerRowsProps {
  list: ComputerRecord[];
  /** Called after each action that may have changed a computer. */
  onChanged: () => void;
  /**
   * Hides the manage button even if `onManage` is given.
   */
  compact?: boolean;
  /**
   * If this is missing, the button opens the `live` view of the computer through
   * `openComputersView`.
   */
  onOpenScreen?: (computer: ComputerRecord) => void;
  /**
   * The manage button appears only with this callback, and only for `cloud_computer` and
   * `byo_vps`.
   */
  onManage?: (computer: ComputerRecord) => void;
  choice?: ComputerSelection;
}

/** A list of computers with their status and actions. */
export function ComputerRows({ list, onChanged, ...rowProps }: ComputerRowsProps) {
  const actions = useComputerActions(onChanged);
  // The list has `tabIndex={-1}` so that scripts can focus it while it stays out of the tab order.
  const rows = useListFocus<HTMLUListElement>(actions.running !== null);
  // The note is rendered outside the list, because it must still appear when the last computer is
  // removed and the list itself is gone.
  const removedNote = actions.getRemovedNote(list);
  return (
    <>
      {list.length > 0 && (
        <ul ref={rows} className="rows" tabIndex={-1}>
          {list.map((computer) => (
            <ComputerRow
              key={computer.computerId}
              {...{ computer, actions, onChanged }}
              {...rowProps}
            />
          ))}
        </ul>
      )}
      {removedNote && (
        <p className="t21-hint t21-farewell" role="status" data-t21-note="">
          {removedNote}
        </p>
      )}
    </>
  );
}

interface ComputerRowProps extends Omit<ComputerRowsProps, 'list'> {
  computer: ComputerRecord;
  actions: ReturnType<typeof useComputerActions>;
}

function ComputerRow({ computer, actions, choice, ...actionProps }: ComputerRowProps) {
  const { t } = useI18n();
  const { computerId: id, type } = computer;
  const Icon = icons[type];
  // A missing or zero value is filtered out of the note below. With 20 seconds and no other note,
  // the row shows just the waiting time; with both, they are joined by a dot.
  const seconds = actions.seconds[id];
  const note = [
    actions.notes[id],
    seconds && t('Будет готов через ~{value0} сек', { value0: seconds }),
  ];
  // Cancelling keeps the question with `isOpen: false` instead of clearing it. The confirmation
  // disappears, but the id still tells `RowActions` which disconnect button should take the focus
  // back.
  const isConfirming = actions.question?.id === id && actions.question.isOpen;
  const isWaking = actions.running?.id === id && actions.running.isWaking;
  // A computer without a status line cannot be newly selected. The row that is already chosen is
  // exempt from this rule and is disabled only while the parent is busy.
  const isChosen = choice?.chosen === id;
  return (
    <Row
      as="li"
      className="t21-row"
      isMultiline
      {...(choice && {
        press: {
          'aria-pressed': isChosen,
          disabled: choice.isBusy || (!isChosen && computerStatusLine(computer) === null),
          onClick: () => choice.onChoose(id),
        },
        isBusy: choice.saving === id,
        end: <SelectedCheck isOn={isChosen} />,
      })}
      data-t21-computer={type}
      data-t21-computer-id={id}
      mark={<Icon aria-hidden="true" />}
      title={<strong>{computerRowTitle(computer)}</strong>}
      aside={
        isWaking ? (
          <StatusChip text={t('Запускается…')} tone="orange" />
        ) : (
          <ComputerStatusPill computer={computer} />
        )
      }
      note={
        note.some(Boolean) && (
          <span aria-live="polite" data-t21-note="">
            {note.filter(Boolean).join(' · ')}
          </span>
        )
      }
      actions={<RowActions {...{ computer, actions, isConfirming }} {...actionProps} />}
    >
      {isConfirming && (
        <p className="t21-hint">
          {t('Бот перестанет пользоваться этим сервером. Файлы на нём останутся.')}
        </p>
      )}
    </Row>
  );
}

function Confirmation({ computer, actions }: Pick<ComputerRowProps, 'computer' | 'actions'>) {
  const { t } = useI18n();
  // Relies on the `rows` class and the `tabIndex` of the list in `ComputerRows`. Without either of
  // them the `focus` call would have no effect.
  const revoke = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    // The confirmation is about to unmount. Without this, the keyboard focus would be lost with
    // it.
    currentTarget.closest<HTMLElement>('.rows')?.focus();
    void actions.revoke(computer);
  };
  // The focus starts on the cancel button, so pressing Enter right after opening the question does
  // not disconnect the server.
  return (
    <fieldset className="t21-actions" aria-label={t('Отключить сервер от Tolva?')}>
      <Button size="sm" variant="danger" onClick={revoke}>
        {t('Да, отключить')}
      </Button>
      <Button
        size="sm"
        variant="ghost"
        autoFocus
        onClick={() => actions.setQuestion({ id: computer.computerId, isOpen: false })}
      >
        {t('Отмена')}
      </Button>
    </fieldset>
  );
}

/**
 * Chooses the buttons from the status badge, the status and the type. Two different buttons carry
 * the same disconnect label: for an online cloud computer it calls `sleep` at once, while for own
 * hardware it opens the question first. A quarantined computer of the user gets no disconnect
 * button. When the confirmation closes, this button mounts again, and `autoFocus` applies if the
 * question still names its computer.
 */
function RowActions({
  computer,
  actions,
  isConfirming,
  onChanged,
  compact = false,
  onOpenScreen,
  onManage,
}: ComputerRowProps & { isConfirming: boolean }) {
  const { t } = useI18n();
  const { computerId: id, status, type } = computer;
  const { action } = computerStatusBadge(computer);
  // Disables the buttons of the row whose action is running; the other rows stay usable. The
  // screen and manage buttons do not take these props and remain enabled.
  const buttonProps = { size: 'sm', disabled: actions.running?.id === id } as const;
  const isOn = status === 'online' || status === 'takeover';
  const isCloud = type === 'cloud_computer' || type === 'cloud_browser';
  const isManaged = type === 'cloud_computer' || type === 'byo_vps';
  const openScreen = onOpenScreen ?? (() => openComputersView('live', id));

  // Moving the pointer over the manage button already loads its screen, so that less is left to
  // load on the click. A failure of this early load is swallowed, because the user has not asked
  // for anything yet.
  return (
    <>
      {(action === 'wake' || action === 'reconnect') && (
        <Button {...buttonProps} onClick={() => actions.wake(computer)}>
          {action === 'wake' ? t('Разбудить') : t('Переподключить')}
        </Button>
      )}
      {action === 'recheck' && (
        <Button {...buttonProps} onClick={onChanged}>
          {t('Проверить снова')}
        </Button>
      )}
      {computer.liveScreen && isOn && openScreen && (
        <Button size="sm" onClick={() => openScreen(computer)}>
          {t('Смотреть экран')}
        </Button>
      )}
      {!compact && onManage && isManaged && (
        <Button
          size="sm"
          data-seq66-manage=""
          onPointerEnter={() => void loadScreen('ComputerPanel').catch(() => {})}
          onClick={() => onManage(computer)}
        >
          <SlidersHorizontal aria-hidden="true" />
          {t('Управление')}
        </Button>
      )}
      {isCloud && status === 'online' && (
        <Button {...buttonProps} variant="ghost" onClick={() => actions.sleep(computer)}>
          {t('Отключить')}
        </Button>
      )}
      {isConfirming && <Confirmation {...{ computer, actions }} />}
      {!isConfirming && isOwnHardware(computer) && status !== 'quarantined' && (
        <Button
          {...buttonProps}
          variant="ghost"
          autoFocus={actions.question?.id === id}
          onClick={() => actions.setQuestion({ id, isOpen: true })}
        >
          {t('Отключить')}
        </Button>
      )}
    </>
  );
}
