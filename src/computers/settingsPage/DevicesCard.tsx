/*
 * Summarises what is connected to the engine as one fixed row for the node and three rows with
 * counts. The number of devices comes from the store, which this card asks the engine to fill,
 * while the computers are counted from the rows of the parent. An error in the surface status adds
 * a notice with a retry below the counts.
 */
import { Cloud, Monitor, Server, Smartphone } from 'lucide-react';
import { useEffect } from 'react';
import type { ComputerRow } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Row } from '../../shell/kit/Row';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/**
 * Matches on either field but counts a row once per call. A row with the kind 'local' and the
 * `autoKind` 'vm' adds one to the computers and one to the clouds, so the two counts can add up to
 * more than the number of rows. A missing `autoKind` becomes an empty string, which matches none
 * of the kinds used here.
 */
const countRows = (rows: ComputerRow[], kinds: string[]): number =>
  rows.filter(({ kind, autoKind = '' }) => kinds.includes(kind) || kinds.includes(autoKind)).length;

/** Shows how many devices and computers of each kind are connected to the engine. */
export function DevicesCard({ rows }: { rows: ComputerRow[] }) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  const devices = useStore(engine, (state) => state.devices.length);
  // The error about computers comes first; the configuration error shows only if that one is null
  // or undefined.
  const error = useStore(
    engine,
    ({ surfaceStatus }) => surfaceStatus?.computersError ?? surfaceStatus?.configError,
  );
  useEffect(() => void engine.loadSection('devices'), [engine]);
  const parts = [
    {
      Icon: Smartphone,
      name: t('Телефоны и планшеты'),
      count: devices,
      what: t('сессии · QR в разделе «Устройства»'),
      // This is the only part with an action. For the others `press` is undefined, so their rows
      // get no click handler.
      open: () => navigation.openSettings('devices'),
    },
    {
      Icon: Monitor,
      name: t('Компьютеры'),
      count: countRows(rows, ['local']),
      what: t('назначения'),
    },
    {
      Icon: Cloud,
      name: t('Облака / BYO VPS'),
      count: countRows(rows, ['cloud', 'vm', 'vps']),
      what: t('назначения'),
    },
  ];
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Подключённые устройства')}</span>
        <h3>{t('Устройства вокруг Tolva Node')}</h3>
        <RefreshButton className="t21-end" onRefresh={engine.refreshSurfaceStatus} />
      </header>
      <ul className="rows">
        <Row
          as="li"
          mark={<Server aria-hidden="true" />}
          title={<strong>{t('Tolva Node')}</strong>}
          end={<Pill tone="success">{t('Работает')}</Pill>}
        />
        {parts.map(({ Icon, name, count, what: unit, open }) => (
          <Row
            isMultiline
            key={name}
            as="li"
            mark={<Icon aria-hidden="true" />}
            title={<strong>{name}</strong>}
            note={unit}
            end={count}
            press={open && { onClick: open }}
          />
        ))}
      </ul>
      {error && <UnavailableState description={error} onRetry={engine.refreshSurfaceStatus} />}
    </section>
  );
}
