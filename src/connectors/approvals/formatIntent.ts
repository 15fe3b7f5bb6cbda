import type { ConnectorSpec } from '../../engine/connectors/types';
import { cleanDisplayName } from '../../i18n/botText';
import { toolkitDisplayName } from '../../i18n/serviceNames';

const upperFirst = (text: string): string => text.slice(0, 1).toUpperCase() + text.slice(1);

const withoutReadOnly = (id: string) => id.replace(/-read-?only$/, '');
const firstWord = (id: string) => id.split('-')[0];

/**
 * Returns the name of a service. If the catalogue only has a read-only entry for the service, the
 * name comes from that entry.
 */
export function c9ServiceName(
  serviceId: string,
  catalog: readonly Pick<ConnectorSpec, 'id' | 'name'>[],
): string {
  const id = serviceId.toLowerCase();
  const entry =
    catalog.find((one) => one.id === id) ??
    catalog.find(
      (one) =>
        withoutReadOnly(one.id) === withoutReadOnly(id) || firstWord(one.id) === firstWord(id),
    );
  if (!entry) return upperFirst(toolkitDisplayName(id || 'service'));
  const name = cleanDisplayName(entry.name).replace(/\s*\(read[- ]?only\)$/i, '');
  return upperFirst(name);
}

/** Converts an engine id to text: "pages.createNew" becomes "Pages create new". */
export function humanizeKey(text: string): string {
  const words = text
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[_\-.:/]+/g, ' ')
    .trim();
  return upperFirst(words.toLowerCase());
}

export function formatCountdown(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000));
  return [Math.floor(seconds / 60), seconds % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
}
