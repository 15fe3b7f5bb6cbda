/*
 * Reads the parts of a message that ask the user for something: a decision, a secret or a sign-in.
 * Each function takes an untyped value, returns undefined if it has no fields, and otherwise
 * copies what it knows into a new object. Texts that identify something or that the user agrees to
 * are kept as sent, while titles and instructions are cleaned for display. Unknown values get no
 * key, so a caller can test whether a field is there.
 */
import {
  asCleanText,
  asLabel,
  asSentText,
  collect,
  hasFields,
  isNumber,
  nonEmptyText,
  oneOf,
} from './coerce';
import { copyFlags, copyIds, copyNumbers, copySentTexts, copyTexts } from './copyFields';
import type { ChangeKind, MessageCard, SecretRequest, SignInRequest } from './types';

/**
 * The kinds of changes that a card can ask for. If a card contains several of them, the first one
 * in this order is used.
 */
export const CHANGE_KINDS: readonly ChangeKind[] = [
  'routineRequest',
  'webhookRequest',
  'appTriggerRequest',
  'waitRequest',
  'profileRequest',
  'modelRequest',
  'skillRequest',
  'teamMemoryRequest',
  'teamSetupRequest',
  'appSettingRequest',
];
const requestTypes = ['permission', 'question'] as const;
const deliveries = ['ref', 'file', 'email'] as const;

export function normalizeCard(value: unknown): MessageCard | undefined {
  if (!hasFields(value)) return undefined;
  const card: MessageCard = {
    title: asLabel(value.title, 'Нужно решение'),
    // Shown exactly as sent, because the user may have to agree to it.
    subtitle: asSentText(value.subtitle),
    options: collect(value.options, nonEmptyText, 12),
  };
  copyIds(card, value, [
    'requestId',
    'tool',
    'answered',
    'answeredText',
    'allowedFor',
    'allowKey',
    'allowScope',
  ]);
  const requestType = oneOf(value.requestType, requestTypes);
  if (requestType) card.requestType = requestType;
  // Two formats mark a question: the flag itself or the kind "question". `requestType` is read
  // separately and does not set this flag.
  if (value.questionRequest === true || value.kind === 'question') card.questionRequest = true;
  copyFlags(card, value, [
    'dismissed',
    'expired',
    'stopped',
    'autoApplied',
    'undone',
    'allowSession',
  ]);
  // Empty changes are skipped, so `{ routineRequest: {}, modelRequest: { a: 1 } }` gives
  // "modelRequest". The card stores the kind, not the contents of the change.
  const changeKind = CHANGE_KINDS.find((kind) => hasFields(value[kind]));
  if (changeKind) card.changeKind = changeKind;
  return card;
}

export function normalizeSecretRequest(value: unknown): SecretRequest | undefined {
  if (!hasFields(value)) return undefined;
  // Without a target there is no request, even if other fields are filled.
  const target = nonEmptyText(value.target);
  if (target === null) return undefined;
  const request: SecretRequest = { target };
  // `label` comes before `title`. An empty label does not fall back to the title, because `??`
  // skips just null and undefined.
  const title = asCleanText(value.label ?? value.title);
  if (title) request.title = title;
  copyTexts(request, value, ['description', 'placeholder']);
  copySentTexts(request, value, ['address', 'provider']);
  // A numeric `savedAt` is enough to count as saved, even if the `saved` flag is missing.
  if (value.saved === true || isNumber(value.savedAt)) request.saved = true;
  copyNumbers(request, value, ['savedAt']);
  copyFlags(request, value, ['provided', 'dismissed', 'superseded', 'stopped', 'resumed']);
  const delivery = oneOf(value.delivery, deliveries);
  if (delivery) request.delivery = delivery;
  copyIds(request, value, ['state']);
  return request;
}

/**
 * No field is required here: a record with just unknown fields gives `{}`. `site`, `reason` and
 * `need` are older names, read if the newer field is null or missing.
 */
export function normalizeSignInRequest(value: unknown): SignInRequest | undefined {
  if (!hasFields(value)) return undefined;
  const request: SignInRequest = {};
  copyIds(request, value, ['provider', 'state']);
  const title = asCleanText(value.title ?? value.site);
  if (title) request.title = title;
  const instruction = asCleanText(value.instruction ?? value.reason);
  if (instruction) request.instruction = instruction;
  const kind = nonEmptyText(value.kind ?? value.need);
  if (kind) request.kind = kind;
  copyFlags(request, value, [
    'done',
    'cancelled',
    'expired',
    'superseded',
    'stopped',
    'answeredInChat',
  ]);
  return request;
}
