/*
 * Requests a cloud computer, reads its tenant and reduces the varying server responses to one
 * state shape. On the cloud host both operations go through the same "ensure" call; elsewhere they
 * use separate provisioner paths. Successful responses end in parseProvisionState, and error
 * responses are thrown, except for a 404 on a read.
 */
import { onCloudHost } from '../../engine/client/addresses';
import { csrfHeader } from '../../engine/client/headers';
import { EngineError } from '../../engine/errors';
import { asRecord, isNonBlankText, oneOf, type RawRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { cloudComputerFetch, sendCloudRequest, toEngineError } from './cloudFetch';

export const provisionSteps = [
  'requested',
  'allocating',
  'booting',
  'healthcheck',
  'ready',
] as const;

export interface CloudProvisionState {
  /** Also the idempotency key, so that a retry does not create a second computer. */
  requestId: string;
  /**
   * "failed" is kept out of the list of steps because several server states lead to it.
   */
  step: (typeof provisionSteps)[number] | 'failed';
  tenantId: string | null;
  computerId: string | null;
  liveScreenSessionId: string | null;
  error: string | null;
  idempotentReplay: boolean;
}

/**
 * Also used by the polling code to decide whether a lost request had run out of time.
 */
export const PROVISION_TIMEOUT_MS = 180_000;
const PLAN_ID = 'tolva-cloud-computer';

const firstText = (...values: unknown[]): string | null =>
  values.find(isNonBlankText)?.trim() ?? null;

/**
 * The allowed characters match the tenant path accepted by cloudFetch, and null is rejected. The
 * length limit of 128 applies only here.
 */
export const isTenantId = (id: string | null): id is string =>
  id !== null && /^[a-z\d-]{1,128}$/.test(id);

export function parseProvisionState(response: unknown, requestId: string): CloudProvisionState {
  const body = asRecord(response);
  // Uses the first non-empty record of tenant and provision, otherwise the body itself, so nested
  // and flat responses are read alike.
  const record =
    [body.tenant, body.provision].map(asRecord).find((one) => Object.keys(one).length) ?? body;
  const raw = firstText(record.state, record.step, record.status) ?? 'requested';
  // Both states end as a failed step. If the server gives no error text, the raw state becomes the
  // error, such as "needs_operator".
  const needsOperator = raw === 'needs_operator' || raw === 'soft_suspended';
  const hasFailed = needsOperator || raw === 'failed' || raw === 'error';
  // An unknown state such as "queued" becomes "requested", which is not final, so polling
  // continues.
  const step = hasFailed ? 'failed' : (oneOf(raw, provisionSteps) ?? 'requested');
  // Either id can stand in for the other: a record with only computerId "c1" gets "c1" as its
  // tenantId too, and the reverse holds below.
  const tenantId = firstText(record.tenantId, record.computerId);
  // The session id "primary" is filled in only for a ready computer; before that a missing session
  // stays null.
  return {
    requestId: firstText(record.requestId) ?? requestId,
    step,
    tenantId,
    computerId: firstText(record.computerId) ?? tenantId,
    liveScreenSessionId:
      firstText(record.liveScreenSessionId, record.sessionId) ??
      (step === 'ready' ? 'primary' : null),
    error: firstText(record.lastError, record.error) ?? (needsOperator ? raw : null),
    idempotentReplay: body.idempotentReplay === true,
  };
}

/** Some responses only contain whether the computer is ready. Adds the missing state to them. */
function addState(body: RawRecord): RawRecord {
  const tenant = asRecord(body.tenant);
  const states = [tenant.state, tenant.status, body.state, body.status];
  // A body with any state text is left alone. Otherwise { ready: true } becomes a tenant with
  // state "ready"; without this the parser would fall back to "requested".
  if (states.some((value) => typeof value === 'string')) return body;
  const isReady = body.ready === true || tenant.ready === true;
  return { ...body, tenant: { ...tenant, state: isReady ? 'ready' : 'requested' } };
}

async function ensureTenant(requestId: string): Promise<CloudProvisionState> {
  const json = 'application/json';
  const init: RequestInit = {
    method: 'POST',
    headers: { accept: json, 'content-type': json, ...csrfHeader },
    redirect: 'error',
    body: '{}',
  };
  // Sent directly because this path is not on the list that cloudComputerFetch accepts. The
  // request id is not sent; it only fills in the parsed state.
  const response = await sendCloudRequest('/api/cloud-auth/tenant/ensure', init, 30_000);
  if (!response.ok) throw toEngineError(response, 'provision_failed');
  return parseProvisionState(addState(response.body), requestId);
}

export async function provisionCloudComputer(requestId: string): Promise<CloudProvisionState> {
  if (onCloudHost()) return ensureTenant(requestId);
  // The same id goes into the body and the idempotency header, so a repeat can be recognised as
  // the same request.
  const response = await cloudComputerFetch('/api/provisioner/provision', 'POST', {
    body: { requestId, planId: PLAN_ID },
    headers: { 'idempotency-key': requestId },
    timeoutMs: PROVISION_TIMEOUT_MS,
  });
  if (!response.ok) throw toEngineError(response, 'provision_failed');
  return parseProvisionState(response.body, requestId);
}

/**
 * Reads the state of the account's server in the cloud (its "tenant"). Returns null if the cloud
 * does not know it yet.
 */
export async function readTenant(
  tenantId: string,
  requestId: string,
): Promise<CloudProvisionState | null> {
  // Checked before the id is placed in the path below.
  if (!isTenantId(tenantId)) {
    throw new EngineError(translate('Неверный идентификатор тенанта'), 0, 'bad_tenant');
  }
  // Here a read is another "ensure" call, so it never returns null.
  if (onCloudHost()) return ensureTenant(requestId);
  const response = await cloudComputerFetch(`/api/provisioner/tenants/${tenantId}`, 'GET');
  // Null lets polling go on, while a direct check repeats the provision request.
  if (response.status === 404) return null;
  if (!response.ok) throw toEngineError(response, 'tenant_read_failed');
  return parseProvisionState(response.body, requestId);
}
