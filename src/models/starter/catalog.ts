/*
 * Loads the list of models of the free allowance and brings it into a form the page can show. The
 * answer passes from `fetchCatalog` through `parseStarterCatalog` and `readModel`, which drops
 * unusable entries and marks models outside the starter tier as coming soon. A failed or empty
 * answer leads to the built-in catalog, so callers need no error handling. The promise and its
 * result are kept in module variables and shared by all callers, and the limits that came along
 * are published to the store in `limits`.
 */
import {
  asRecord,
  asTrue,
  collect,
  hasFields,
  isNonBlankText,
  oneOf,
} from '../../engine/records/coerce';
import { cutText } from '../../engine/shortenText';
import {
  normalizeStarterLimits,
  STARTER_LIMITS,
  type StarterLimits,
  setStarterLimits,
} from './limits';
import { starterFetch } from './starterApi';

export const STARTER_INSTANCE_ID = 'tolva-starter';

const STARTER_TIERS = ['starter', 'fast', 'balanced', 'frontier'] as const;
export type StarterTier = (typeof STARTER_TIERS)[number];

export interface StarterModel {
  id: string;
  displayName: string;
  tier: StarterTier;
  /** Only the Starter model can be used so far, whatever the engine reports for the others. */
  status: 'active' | 'coming_soon';
  available: boolean;
}

export interface StarterCatalog {
  source: 'api' | 'fallback';
  /** True if the engine has reported that it grants no free messages. */
  isRefused: boolean;
  limits: StarterLimits;
  starter: StarterModel;
  models: StarterModel[];
}

const STARTER_MODEL: StarterModel = {
  id: STARTER_INSTANCE_ID,
  displayName: 'Tolva Starter',
  tier: 'starter',
  status: 'active',
  available: true,
};

const comingSoon = (id: string, displayName: string, tier: StarterTier): StarterModel => ({
  id,
  displayName,
  tier,
  status: 'coming_soon',
  available: false,
});

const STARTER_FALLBACK_MODELS = [
  comingSoon('tolva/openrouter/openai/gpt-4o-mini', 'GPT-4o mini', 'fast'),
  comingSoon('tolva/openrouter/google/gemini-2.5-flash', 'Gemini 2.5 Flash', 'fast'),
  comingSoon('tolva/openrouter/anthropic/claude-sonnet-4.5', 'Claude Sonnet 4.5', 'balanced'),
  comingSoon('tolva/openrouter/openai/gpt-4.1', 'GPT-4.1', 'balanced'),
  comingSoon('tolva/openrouter/anthropic/claude-opus-4.5', 'Claude Opus 4.5', 'frontier'),
];

/**
 * The freeze is shallow, and this same object is handed out after failed loads. Its lists must not
 * be changed in place.
 */
export const STARTER_FALLBACK_CATALOG: Readonly<StarterCatalog> = Object.freeze({
  source: 'fallback',
  isRefused: false,
  limits: STARTER_LIMITS,
  starter: STARTER_MODEL,
  models: STARTER_FALLBACK_MODELS,
});

const MAX_MODELS = 6;

/** Removes "(via Tolva)" from the end of the name, unless nothing else remains. */
export const stripViaTolva = (name: string): string =>
  name.replace(/\s*\((via|через)\s+tolva\)\s*$/i, '').trim() || name;

/**
 * Returns null for an entry that cannot be used, which `collect` then leaves out.
 */
function readModel(value: unknown): StarterModel | null {
  const { id, tier, displayName, chatOnly, available } = asRecord(value);
  const knownTier = oneOf(tier, STARTER_TIERS);
  if (typeof id !== 'string' || !/^[\w.:/-]{1,120}$/.test(id)) return null;
  // Only an explicit `false` excludes a model; a missing `chatOnly` is accepted.
  if (!knownTier || !isNonBlankText(displayName) || chatOnly === false) return null;
  const name = cutText(stripViaTolva(displayName.trim()), 60);
  if (knownTier !== 'starter') return comingSoon(id, name, knownTier);
  // Starting from `STARTER_MODEL` fixes tier and status. A missing `available` counts as true.
  return { ...STARTER_MODEL, id, displayName: name, available: available !== false };
}

export function parseStarterCatalog(value: unknown): StarterCatalog {
  const body = asRecord(value);
  const entries = collect(body.models, readModel);
  // This looks at the list as sent, not at the parsed entries. A list with nothing but unusable
  // entries still counts as `api`, with the built-in models filled in below.
  const isEmpty = !Array.isArray(body.models) || body.models.length === 0;
  if (body.ok === false || isEmpty) {
    return { ...STARTER_FALLBACK_CATALOG, isRefused: asTrue(body.refused) };
  }
  // Filtering comes before cutting, so that starter entries do not take up any of the six places.
  const models = entries.filter(({ tier }) => tier !== 'starter').slice(0, MAX_MODELS);
  return {
    source: 'api',
    isRefused: false,
    limits: normalizeStarterLimits(body.limits),
    starter: entries.find(({ tier }) => tier === 'starter') ?? STARTER_MODEL,
    models: models.length > 0 ? models : STARTER_FALLBACK_MODELS,
  };
}

async function fetchCatalog(): Promise<StarterCatalog> {
  try {
    const answer = await starterFetch('/api/tolva-starter/catalog', {}, 8000);
    if (!answer.ok || !hasFields(answer.body)) return STARTER_FALLBACK_CATALOG;
    const catalog = parseStarterCatalog(answer.body);
    // The limits are set before the promise resolves, so whoever awaits the catalog already finds
    // them in the store.
    setStarterLimits(catalog.limits);
    return catalog;
  } catch {
    return STARTER_FALLBACK_CATALOG;
  }
}

/**
 * The promise stays here after it settles, which is what makes later calls reuse the first load.
 * The second variable allows reading the result without waiting.
 */
let pendingCatalog: Promise<StarterCatalog> | null = null;
let loadedCatalog: StarterCatalog | null = null;

/** Returns the catalog if it has already loaded, else null. Does not load it. */
export const getLoadedStarterCatalog = () => loadedCatalog;

/** Loads the catalog of the free allowance once per page. Never rejects. */
export function loadStarterCatalog({ fresh = false } = {}): Promise<StarterCatalog> {
  // A failed load also resolves, with the built-in catalog, and is kept like a good one. Only
  // `fresh` starts another request.
  if (!pendingCatalog || fresh) {
    pendingCatalog = fetchCatalog();
    void pendingCatalog.then((catalog) => {
      loadedCatalog = catalog;
    });
  }
  return pendingCatalog;
}
