import { asRecord, asTrue, nonEmptyText, oneOf } from '../../engine/records/coerce';
import type { ComputerRecord } from '../shared/computerRecord';

const viewNames = ['where', 'vps', 'live', 'package', 'manage', 'audit'] as const;
export type ViewName = (typeof viewNames)[number];

/** A view of the layer and the computer that it shows. */
export interface LayerEntry {
  view: ViewName;
  computerId?: string | undefined;
  handoverId?: string | undefined;
  /** Opens the management view with the shared folder. */
  files?: boolean;
}

export function parseLayerEntry(detail: unknown): LayerEntry | null {
  const { view, computerId, handoverId, files } = asRecord(detail);
  const viewName = oneOf(view, viewNames);
  if (!viewName) return null;
  return {
    view: viewName,
    computerId: nonEmptyText(computerId) ?? undefined,
    handoverId: nonEmptyText(handoverId) ?? undefined,
    files: asTrue(files),
  };
}

export function findComputer(
  computers: ComputerRecord[],
  { view, computerId }: LayerEntry,
): ComputerRecord | undefined {
  if (computerId) return computers.find((one) => one.computerId === computerId);
  if (view !== 'package' && view !== 'manage') return undefined;
  return computers.find(
    ({ type, managed }) =>
      (type === 'cloud_computer' || type === 'byo_vps') && (managed || view === 'manage'),
  );
}
