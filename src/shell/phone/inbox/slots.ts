import type { InboxItem } from '../../../engine/records/workspaceTypes';

interface Slots {
  /** The approval that an item's link asks for; null for any other item. */
  c9IntentFromInboxItem: ((item: InboxItem, address: string) => string | null) | null;
  /** The settings have a page of devices, to which the line of devices leads. */
  hasDeviceSettings: boolean;
}

/** What other areas add to the inbox of the phone. */
export const slots: Slots = { c9IntentFromInboxItem: null, hasDeviceSettings: false };
