/*
 * Turns the untyped detail of an event into an entry for the layer and finds the computer that the
 * entry is about.
 */
import { asRecord, asTrue, nonEmptyText, oneOf } from '../../engine/records/coerce';
import type { ComputerRecord } from '../core/records';

const views = ['where', 'vps', 'live', 'package', 'manage', 'audit'] as const;
export type ViewName = (typeof views)[number];

/** A view of the layer, and the computer that it is about. */
export interface Entry {
  view: ViewName;
  computerId?: string | undefined;
  handoverId?: string | undefined;
  /** Opens the management at its files. */
  files?: boolean;
}

export function readEntry(detail: unknown): Entry | null {
  const { view, computerId, handoverId, files } = asRecord(detail);
  // A name outside `views` makes the whole entry null, while the other fields are optional.
  const known = oneOf(view, views);
  if (!known) return null;
  return {
    view: known,
    computerId: nonEmptyText(computerId) ?? undefined,
    handoverId: nonEmptyText(handoverId) ?? undefined,
    files: asTrue(files),
  };
}

export function findComputer(
  computers: ComputerRecord[],
  { view, computerId }: Entry,
): ComputerRecord | undefined {
  // A given id is binding: if it isn't in the list, no other computer takes its place.
  if (computerId) return computers.find((one) => one.computerId === computerId);
  if (view !== 'package' && view !== 'manage') return undefined;
  // Without an id, the first match in list order wins. An unmanaged "byo_vps" fits "manage" but
  // not "package".
  return computers.find(
    ({ type, managed }) =>
      (type === 'cloud_computer' || type === 'byo_vps') && (managed || view === 'manage'),
  );
}
