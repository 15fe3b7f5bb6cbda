import type { ConnectorGroup, ConnectorSpec } from '../../engine/connectors/types';
import { CONNECTOR_GROUPS, effectiveConnectorGroup } from '../catalog/groups';
import {
  connectorCategoryText,
  connectorSubtitleText,
  localizedConnectorName,
} from '../catalog/texts';

export interface FoundGroup {
  group: ConnectorGroup;
  /** Number of services in the group, with or without a match. */
  total: number;
  matches: ConnectorSpec[];
}

const languages = ['ru', 'en'];

/** Includes the texts of both languages, so that users can search in either one. */
const getSearchText = (spec: ConnectorSpec, group: ConnectorGroup): string =>
  [
    spec.id,
    group.title,
    group.titleEn,
    ...languages.flatMap((language) => [
      localizedConnectorName(spec, language),
      connectorSubtitleText(spec, language) ?? '',
      connectorCategoryText(spec, language),
    ]),
  ]
    .join(' ')
    .toLowerCase();

/** Returns all groups with the services that match the search. */
export function findConnectors(catalog: readonly ConnectorSpec[], query: string): FoundGroup[] {
  const searchText = query.trim().toLowerCase();
  return CONNECTOR_GROUPS.map((group) => {
    const groupSpecs = catalog.filter((spec) => effectiveConnectorGroup(spec) === group.id);
    const matches = groupSpecs.filter((spec) => getSearchText(spec, group).includes(searchText));
    return { group, total: groupSpecs.length, matches };
  });
}
