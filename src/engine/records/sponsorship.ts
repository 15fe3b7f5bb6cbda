import { isRecord, type RawRecord } from './coerce';

const nestedFields = [
  'sponsor_instance_id',
  'allowed_model_id',
  'allowed_models',
  'provider_label',
  'model_label',
  'sponsor_display_name',
  'share_kind',
  'grant_id',
  'history_transferred_count',
  'lease_id',
  'cap_amount',
  'cap_unit',
  'redeemer_bot_id',
  'local_bridge_allowed',
  'status',
  'invite_id',
];

/**
 * Some responses contain the fields above in an object `sponsorship`. Copies them to the top
 * level, where all readers expect them.
 */
export function flattenSponsorship(response: RawRecord): RawRecord {
  const { sponsorship } = response;
  if (!isRecord(sponsorship)) return response;
  const missing = nestedFields.filter(
    (name) => response[name] === undefined && name in sponsorship,
  );
  return { ...response, ...Object.fromEntries(missing.map((name) => [name, sponsorship[name]])) };
}
