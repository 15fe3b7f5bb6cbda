import type { ConnectorGroup, ConnectorSpec } from '../../engine/connectors/types';
import { CONNECTOR_GROUPS, effectiveConnectorGroup } from '../catalog/groups';
import {
  connectorCategoryText,
  connectorSubtitleText,
  localizedConnectorName,
} from '../catalog/texts';

export interface FoundGroup {
  group: ConnectorGroup;
  /** How many services it has at all. */
  total: number;
  matches: ConnectorSpec[];
}

const languages = ['ru', 'en'];

/** People look in either language, whichever the page speaks. */
const wordsOf = (spec: ConnectorSpec, group: ConnectorGroup): string =>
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

/** The groups of the catalogue with those of their services that fit the search. */
export function findConnectors(catalog: readonly ConnectorSpec[], query: string): FoundGroup[] {
  const wanted = query.trim().toLowerCase();
  return CONNECTOR_GROUPS.map((group) => {
    const own = catalog.filter((spec) => effectiveConnectorGroup(spec) === group.id);
    const matches = own.filter((spec) => wordsOf(spec, group).includes(wanted));
    return { group, total: own.length, matches };
  });
}
