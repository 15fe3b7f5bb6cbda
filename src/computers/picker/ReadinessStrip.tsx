/*
 * Shows two cells, one for the built-in browser and one for this computer, each with a dot, a
 * state and, where possible, a button to set it up. Readiness comes from `places`, and pressing
 * the button hands the cell's id to `onSetUp`.
 */
import type { ReactNode } from 'react';
import { browserLabelForHost } from '../../engine/computersOverview';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { WorkPlaceId, WorkPlaces } from './workPlaces';

interface ReadinessStripProps {
  places: WorkPlaces;
  onSetUp: (id: WorkPlaceId) => void;
  /** The button that checks again whether the places are ready. */
  children: ReactNode;
}

/** Whether the built-in browser and this computer are ready for the bot. */
export function ReadinessStrip({ places, onSetUp, children }: ReadinessStripProps) {
  const { t } = useI18n();
  const { readiness, notice, needsPermissions, listed } = places;
  const { cloud, label } = browserLabelForHost();
  // The order matters: being connected outranks any notice, and a notice that names an action is
  // more specific than the general hint about permissions.
  const localState = () => {
    if (readiness.local.available) return t('Подключено');
    if (notice?.actionTitle) return notice.actionTitle;
    return needsPermissions ? t('Не подключено · нужны права macOS') : t('Не подключено');
  };
  // Null means that the host is not known, so it is tested before the plain true or false;
  // otherwise it would pass for "local".
  const host = cloud === null ? 'unknown' : cloud ? 'cloud' : 'local';
  // The literal ids are also the keys into `readiness` and the values looked up in `listed`, which
  // is why they are typed `as const`.
  const cells = [
    {
      id: 'browser' as const,
      name: label,
      state: readiness.browser.available ? t('Готов') : t('Не подключено'),
      marks: { 'data-browser-host-579d': host },
    },
    { id: 'local' as const, name: t('Этот компьютер'), state: localState(), marks: {} },
  ];
  return (
    <div className="surface-readiness">
      <div className="surface-strip" role="status">
        {cells.map(({ id, name, state, marks }) => {
          // A place that is not ready gets the button only if it is also listed; otherwise the
          // cell just states its condition.
          const isReady = readiness[id].available;
          return (
            <div
              key={id}
              className={isReady ? 'surface-cell is-connected' : 'surface-cell'}
              {...marks}
            >
              <span className={isReady ? 'surface-dot is-ready' : 'surface-dot'} />
              <span>
                <strong>{name}</strong>
                <small>{state}</small>
              </span>
              {!isReady && listed.includes(id) && (
                <Button size="sm" onClick={() => onSetUp(id)}>
                  {t('Настроить')}
                </Button>
              )}
            </div>
          );
        })}
      </div>
      {children}
    </div>
  );
}
