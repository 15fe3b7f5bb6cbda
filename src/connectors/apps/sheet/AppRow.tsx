/*
 * Renders one service of the connect sheet as a list item with its icon, texts, possible trouble
 * notes and the action that fits its status. It holds no state: the row data, progress flag and
 * error come in as props, and clicks hand the same row object back through the callbacks. A form
 * or error, when present, is rendered as the body of the row, so the user sees it next to the
 * service it concerns.
 */
import type { ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { IconTile } from '../../../shell/kit/IconTile';
import { Pill } from '../../../shell/kit/Pill';
import { Row } from '../../../shell/kit/Row';
import { Spinner } from '../../../shell/kit/Spinner';
import type { AppSheetItem } from '../buildAppRows';
import { ConnectionMiniIcon } from '../ConnectionMiniIcon';
import { isOneClick } from './useAppConnect';

/**
 * The Russian texts are translation keys that go through `t`. The `Record` type makes a new status
 * a compile error until it gets a label here.
 */
const statusLabels: Record<AppSheetItem['status'], string> = {
  connected: 'Подключено',
  off: 'Выключено',
  authorize: 'Авторизовать',
  connect: 'Подключить',
  pending: 'Проверка…',
};

interface AppRowProps {
  row: AppSheetItem;
  /**
   * Disables the buttons of this row only. Other rows stay clickable, and `useAppConnect` drops
   * sign-ins started from them meanwhile.
   */
  isConnecting: boolean;
  error?: string | undefined;
  onAction: (row: AppSheetItem) => void;
  onTurnOff: (row: AppSheetItem) => void;
  /** A form that is shown inside the row. */
  children?: ReactNode;
}

/** Shows a service with the one action that its status allows. */
export function AppRow({ row, isConnecting, error, onAction, onTurnOff, children }: AppRowProps) {
  const { t } = useI18n();
  const { id, name, description, status, icon: Icon, tile, google64, mail64 } = row;
  const { degraded67, trouble } = row;
  // The progress text replaces the status text for turning off as well, because both actions set
  // the same flag. The label also starts the button's accessible name, so an idle row reads
  // "Выключено: name" before translation.
  const label = isConnecting ? t('Подключаем…') : t(statusLabels[status]);
  // Spread on either the pill's wrapper or the button, so the status can be read from the DOM
  // whichever one is rendered. Spreading `false` adds nothing, so the one-click marker is absent
  // unless `isOneClick` holds.
  const attributes = {
    'data-r18-app-action': status,
    ...(isOneClick(row) && { 'data-seq64-one-click': 'true' }),
  };
  return (
    <Row
      as="li"
      className="app-row"
      data-r18-app={id}
      data-r18-app-status={status}
      mark={
        Icon ? (
          <IconTile color={tile}>
            <Icon />
          </IconTile>
        ) : (
          <ConnectionMiniIcon id={id} />
        )
      }
      title={<strong>{name}</strong>}
      note={description}
      facts={
        (trouble || degraded67) && (
          <>
            {trouble && <span className="app-row__trouble">{trouble}</span>}
            {degraded67 && (
              <span className="app-row__trouble" data-seq67-degraded="">
                {t('Провайдер временно работает с перебоями')}
              </span>
            )}
          </>
        )
      }
      actions={
        <>
          {google64 && status === 'connected' && (
            <Button
              size="sm"
              variant="ghost"
              aria-label={`${t('connectors.turn_off')}: ${name}`}
              disabled={isConnecting}
              onClick={() => onTurnOff(row)}
            >
              {t('connectors.turn_off')}
            </Button>
          )}
          {mail64 && status === 'connected' ? (
            <span {...attributes}>
              <Pill tone="success">{label}</Pill>
            </span>
          ) : (
            <Button
              {...attributes}
              size="sm"
              variant={status === 'authorize' ? 'primary' : 'secondary'}
              className={`app-row__action app-row__action--${status}`}
              aria-label={`${label}: ${name}`}
              aria-expanded={mail64 && Boolean(children)}
              disabled={isConnecting || status === 'pending'}
              onClick={() => onAction(row)}
            >
              {isConnecting && <Spinner />}
              {label}
            </Button>
          )}
        </>
      }
    >
      {(error || children) && (
        <>
          {error && <FormError data-seq64-error={id}>{error}</FormError>}
          {children}
        </>
      )}
    </Row>
  );
}
