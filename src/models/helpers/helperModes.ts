import type { DeciderSettings, ModelConfig } from '../../engine/records/providerTypes';
import { clampNumber } from '../formFields';

/** The labels of all services that can run the helper model. */
const HELPER_MODES: Record<string, string | undefined> = {
  off: 'Помощник выключен',
  quick: 'Быстрые решения Tolva',
  openrouter: 'OpenRouter',
  custom: 'Свой шлюз',
  workersai: 'Cloudflare Workers AI',
};

export const helperModeLabel = (mode: string): string =>
  Object.hasOwn(HELPER_MODES, mode) ? (HELPER_MODES[mode] ?? mode) : mode;

/**
 * The services that the user can select. Workers AI is not among them, because it is active as
 * soon as it is connected.
 */
export const DECIDER_MODES = [
  { id: 'off', label: 'Выкл.' },
  { id: 'quick', label: 'Быстрые решения Tolva' },
  { id: 'openrouter', label: 'OpenRouter' },
  { id: 'custom', label: 'Ваш шлюз, совместимый с OpenAI' },
] as const;

type DeciderMode = (typeof DECIDER_MODES)[number]['id'];

export const knownDeciderMode = (value: string | undefined): DeciderMode | null =>
  DECIDER_MODES.find(({ id }) => id === value)?.id ?? null;

/**
 * Returns the request format of a custom gateway, which is that of a chat unless the engine
 * reports another known one.
 */
export const customGatewayApi = (value: string): string =>
  value === 'systemone' || value === 'decisions' ? value : 'chat';

const keyFields: Record<string, string | undefined> = {
  quick: 'key',
  openrouter: 'openrouterKey',
  custom: 'customKey',
};

export const takesKey = (mode: string): boolean => keyFields[mode] !== undefined;

export interface HelperServiceValues {
  mode: DeciderMode | 'auto';
  model: string;
  baseUrl: string;
}

export function toHelperServiceValues(decider: DeciderSettings): HelperServiceValues {
  const { enabled, chosen, provider, model, baseUrl } = decider;
  const mode = knownDeciderMode(chosen) ?? knownDeciderMode(provider) ?? 'auto';
  return { mode: enabled ? mode : 'off', model, baseUrl };
}

export const isHelperServiceComplete = ({ mode, model, baseUrl }: HelperServiceValues): boolean => {
  if (mode === 'openrouter') return model.trim() !== '';
  return mode !== 'custom' || (model.trim() !== '' && baseUrl.trim() !== '');
};

export function buildHelperServicePatch(
  form: HelperServiceValues,
  typedKey: string,
  api: string,
): object {
  const { mode } = form;
  const [model, address, key] = [form.model.trim(), form.baseUrl.trim(), typedKey.trim()];
  const decider: Record<string, unknown> = { enabled: mode !== 'off' };
  if (mode !== 'auto') decider.provider = mode;
  if (mode === 'openrouter') decider.openrouterModel = model;
  if (mode === 'custom') {
    decider.customBaseUrl = address;
    decider.customModel = model;
    decider.customApi = customGatewayApi(api);
  }
  const field = keyFields[mode];
  if (field && key) decider[field] = key;
  return { decider };
}

export const WORKERS_AI_ACCOUNT_RE = /^[0-9a-f]{32}$/i;

/** Parses the typed timeout. Returns null for an empty field, which means the engine's default. */
export function helperTimeoutMs(text: string): number | null {
  const typed = text.trim();
  return typed === '' ? null : Math.round(clampNumber(Number(typed), 50, 30_000, 1000));
}

type Translate = (text: string, values?: Record<string, string>) => string;

export function helperKeySourceText(decider: ModelConfig['decider'], t: Translate): string {
  if (decider.included) return t('Включено в тариф Tolva');
  if (decider.sharedKey) return t('Общий ключ команды');
  if (decider.keySource) return t('Свой ключ: {value0}', { value0: decider.keySource });
  return t('Ключ не задан');
}
