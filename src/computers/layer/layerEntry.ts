import { asRecord, asTrue, nonEmptyText, oneOf } from '../../engine/records/coerce';
import { type ComputerRecord, isSafeId } from '../shared/computerRecord';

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

interface HandoverLink {
  computerId: string;
  handoverId: string | undefined;
}

const linkParameters = ['openScreen', 'handover'];

/** Parses the link that a bot sends when it needs the user's help on a computer's screen. */
export function parseHandoverLink(query: string): HandoverLink | null {
  const fields = new URLSearchParams(query);
  const [computerId, handover] = linkParameters.map((name) => fields.get(name));
  if (!isSafeId(computerId)) return null;
  return { computerId, handoverId: isSafeId(handover) ? handover : undefined };
}

/** Removes the link from the address, so that a reload does not open it again. */
export function removeHandoverLink(address: string): string {
  const { pathname, searchParams, hash } = new URL(address);
  for (const name of linkParameters) searchParams.delete(name);
  const query = searchParams.toString();
  return `${pathname}${query && `?${query}`}${hash}`;
}
