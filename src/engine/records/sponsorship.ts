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

/** Some answers hold these fields in `sponsorship`; readers look for all of them at the top. */
export function flattenSponsorship(answer: RawRecord): RawRecord {
  const { sponsorship } = answer;
  if (!isRecord(sponsorship)) return answer;
  const missing = nestedFields.filter((name) => answer[name] === undefined && name in sponsorship);
  return { ...answer, ...Object.fromEntries(missing.map((name) => [name, sponsorship[name]])) };
}
