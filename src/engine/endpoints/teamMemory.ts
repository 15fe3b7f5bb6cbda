/*
 * Reads and edits the memory entries that a team shares, grouped by section. Each call goes
 * through `callFeatureApi`, and the writes return the entries from their response, so a caller can
 * replace its list without loading again. To change an entry, a caller passes on the `revision` it
 * last received as `expectedRevision`.
 */
import { type ApiResult, jsonInit } from '../callApi';
import {
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  collect,
  nonEmptyText,
  oneOf,
  type RawRecord,
} from '../records/coerce';
import { type ApiClient, callFeatureApi } from './callFeatureApi';

export type TeamMemoryKind = 'person' | 'place' | 'decision' | 'term';

export interface TeamMemoryEntry {
  id: string;
  kind: TeamMemoryKind;
  name: string;
  detail: string;
  aliases: string[];
  /** An entry with the status "proposed" has not been accepted yet. */
  status: string;
  /**
   * Changes have to name the revision that they are based on. An outdated revision fails with
   * status 409.
   */
  revision: number;
  pinned: boolean;
  updatedAt: number;
}

/**
 * The fields that a user edits. The rest of an entry comes from the engine.
 */
export type TeamMemoryFields = Pick<TeamMemoryEntry, 'kind' | 'name' | 'detail'>;

/**
 * Each patch does one thing: it rewrites all three text fields, accepts a proposal or deletes the
 * entry. Deleting is a change of status, so it needs the expected revision too.
 */
export type TeamMemoryPatch = { expectedRevision: number } & (
  | TeamMemoryFields
  | { accept: true }
  | { status: 'deleted' }
);

const kinds: readonly TeamMemoryKind[] = ['person', 'place', 'decision', 'term'];

/**
 * Fills in what the engine left out. For example, `{ id: '1', kind: 'x' }` becomes an accepted
 * entry of the kind 'term'.
 */
export function normalizeTeamMemoryEntry(value: unknown): TeamMemoryEntry | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  // Without an id the entry could not be patched, so it is dropped.
  if (id === null) return null;
  return {
    id,
    kind: oneOf(entry.kind, kinds) ?? 'term',
    name: asSentText(entry.name),
    detail: asSentText(entry.detail),
    aliases: collect(entry.aliases, nonEmptyText),
    status: asSentText(entry.status, 'accepted'),
    revision: asNumber(entry.revision),
    pinned: asTrue(entry.pinned),
    updatedAt: asNumber(entry.updatedAt),
  };
}

/**
 * Deleted entries can still be in a response, because deletion only sets their status. They are
 * filtered out here, so reads and writes hide them alike.
 */
const entriesOf = (body: RawRecord): TeamMemoryEntry[] =>
  collect(body.entries, normalizeTeamMemoryEntry).filter(({ status }) => status !== 'deleted');

/**
 * The section is sent even when it is empty. With the section 'a b' and the entry '7', the result
 * is `/api/team-memory/7?section=a%20b`.
 */
const sectionPath = (section: string, entryId?: string) => {
  const entry = entryId === undefined ? '' : `/${encodeURIComponent(entryId)}`;
  return `/api/team-memory${entry}?section=${encodeURIComponent(section)}`;
};

export const getTeamMemory = (
  client: ApiClient,
  section = '',
): Promise<ApiResult<{ label: string; entries: TeamMemoryEntry[] }>> =>
  callFeatureApi(client, sectionPath(section), {}, (body) => ({
    label: asSentText(body.label),
    entries: entriesOf(body),
  }));

/**
 * The fields are picked one by one, so extra properties of the object that a caller passes are not
 * sent.
 */
export const addTeamMemory = (
  client: ApiClient,
  section: string,
  { kind, name, detail }: TeamMemoryFields,
): Promise<ApiResult<TeamMemoryEntry[]>> =>
  callFeatureApi(client, sectionPath(section), jsonInit('POST', { kind, name, detail }), entriesOf);

export const patchTeamMemory = (
  client: ApiClient,
  section: string,
  entryId: string,
  patch: TeamMemoryPatch,
): Promise<ApiResult<TeamMemoryEntry[]>> =>
  callFeatureApi(client, sectionPath(section, entryId), jsonInit('PATCH', patch), entriesOf);
