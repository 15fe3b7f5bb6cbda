/*
 * Builds a complete ModelConfig from the raw settings of the engine. readModelConfig hands each
 * section of the input to its own reader, and some sections have a different name there: imageGen
 * becomes image, videoGen becomes video, and opencodeGo shrinks to a list of key names. The
 * readers fill their fields with a usable value, null or a default, so a missing section still
 * gives an object. They share no state and do not depend on each other's order.
 */
import {
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  collect,
  collectEntries,
  hasFields,
  isNonBlankText,
  nonEmptyText,
  numberOrNull,
  type RawRecord,
} from './coerce';
import { copyNumbers } from './copyFields';
import type { FishSynthesis, ImageModelChoice, ModelConfig } from './providerTypes';

/** Returns the name of a stored key, such as OPENAI_API_KEY, or null if it is invalid. */

const readKeyName = (value: unknown): string | null =>
  typeof value === 'string' && /^[A-Z0-9_]{1,64}$/.test(value) ? value : null;

/**
 * Keeps just the name of a custom header. The value is not copied, so it never enters the
 * ModelConfig.
 */
const readHeaderName = (item: unknown): string | null => {
  const { name } = asRecord(item);
  return isNonBlankText(name) ? name : null;
};

/**
 * A connection may be given as a plain true or as an object with configured set to true. Both
 * become true, and anything else, such as { configured: 'yes' }, becomes false.
 */
const isConnected = (value: unknown): boolean =>
  value === true || asRecord(value).configured === true;

function readTts(raw: RawRecord): ModelConfig['tts'] {
  const synthesis: FishSynthesis = {};
  // copyNumbers fills the object in place, so it must run before hasFields decides below whether
  // fishSynthesis is this object or null.
  copyNumbers(synthesis, asRecord(raw.fishSynthesis), [
    'temperature',
    'topP',
    'speed',
    'mp3Bitrate',
  ]);
  return {
    hearWith: raw.hearWith === 'elevenlabs' ? 'elevenlabs' : 'device',
    hearLanguage: asSentText(raw.hearLanguage),
    fishModel: asSentText(raw.fishModel),
    callPauseMs: numberOrNull(raw.callPauseMs),
    fishSynthesis: hasFields(synthesis) ? synthesis : null,
    included: asTrue(raw.included),
    providers: collect(raw.providers, nonEmptyText),
  };
}

const readLive = (raw: RawRecord): ModelConfig['live'] => ({
  provider: asSentText(raw.provider, 'openai'),
  geminiVoice: asSentText(raw.geminiVoice),
  geminiModel: asSentText(raw.geminiModel),
  customEndpoint: asSentText(raw.customEndpoint),
  customModel: asSentText(raw.customModel),
  freeTalk: asTrue(raw.freeTalk),
  standby: asTrue(raw.standby),
  standbyIdleSeconds: numberOrNull(raw.standbyIdleSeconds),
  historyMessages: numberOrNull(raw.historyMessages),
  historyMessageChars: numberOrNull(raw.historyMessageChars),
  historyTotalChars: numberOrNull(raw.historyTotalChars),
});

function readImageModel(value: unknown): ImageModelChoice | null {
  const raw = asRecord(value);
  if (!isNonBlankText(raw.provider)) return null;
  return {
    provider: raw.provider,
    model: asSentText(raw.model),
    configured: asTrue(raw.configured),
  };
}

const readImage = (raw: RawRecord): ModelConfig['image'] => ({
  auto: asTrue(raw.auto),
  ready: asTrue(raw.ready),
  maxPerTurn: asNumber(raw.maxPerTurn, 4),
  complexity: asSentText(raw.complexity, 'medium'),
  customUrl: asSentText(raw.customUrl),
  customModel: asSentText(raw.customModel),
  primary: readImageModel(raw.primary),
  fallback: readImageModel(raw.fallback),
  openaiConfigured: asTrue(raw.openaiConfigured),
  geminiConfigured: asTrue(raw.geminiConfigured),
  customKeyConfigured: asTrue(raw.customKeyConfigured),
  xaiConfigured: asTrue(raw.xaiConfigured),
  openrouterConfigured: asTrue(raw.openrouterConfigured),
});

/**
 * Takes the raw value instead of a record, because present must tell a missing section (undefined)
 * from an empty one. A null section counts as present too, with its fields set to defaults.
 */
const readVideo = (value: unknown): ModelConfig['video'] => {
  const raw = asRecord(value);
  return {
    present: value !== undefined,
    provider: asSentText(raw.provider),
    model: asSentText(raw.model),
    ready: asTrue(raw.ready),
    auto: asTrue(raw.auto),
    maxPerTurn: asNumber(raw.maxPerTurn, 12),
    dailyUsd: asNumber(raw.dailyUsd, 20),
    connections: collectEntries(raw.connections, isConnected),
  };
};

/**
 * The two jobs have opposite defaults: with jobs missing, roomRouting is true, because only an
 * explicit false turns it off, and turnEffort is false.
 */
function readDecider(raw: RawRecord): ModelConfig['decider'] {
  const jobs = asRecord(raw.jobs);
  const timeouts = asRecord(raw.timeouts);
  return {
    api: asSentText(raw.api),
    keySource: asSentText(raw.keySource),
    included: asTrue(raw.included),
    sharedKey: asTrue(raw.sharedKey),
    jobs: { roomRouting: jobs.roomRouting !== false, turnEffort: asTrue(jobs.turnEffort) },
    timeouts: {
      roomRoutingMs: numberOrNull(timeouts.roomRoutingMs),
      turnEffortMs: numberOrNull(timeouts.turnEffortMs),
    },
    providers: collect(raw.providers, nonEmptyText),
  };
}

function readHelpers(raw: RawRecord): ModelConfig['helpers'] {
  const own = asRecord(raw.own);
  return {
    own: {
      quick: asTrue(own.quick),
      workersAi: asTrue(own.workersAi),
      openrouter: asTrue(own.openrouter),
    },
    sharedKey: asTrue(raw.sharedKey),
  };
}

/**
 * Like readVideo, receives the raw value so that present can record whether the section was sent.
 * A last4 of 'ab12' is kept, whereas 'ab123' or 'ab-1' gives an empty hint.
 */
function readBox(value: unknown): ModelConfig['box'] {
  const raw = asRecord(value);
  const hint = asSentText(raw.last4);
  return {
    present: value !== undefined,
    configured: asTrue(raw.configured),
    included: asTrue(raw.included),
    // The hint consists of the last four characters of the key. Anything longer could reveal the
    // key.
    hint: /^[A-Za-z0-9]{4}$/.test(hint) ? hint : '',
  };
}

function readOpenaiCompat(raw: RawRecord): ModelConfig['openaiCompat'] {
  return {
    configured: asTrue(raw.configured),
    url: asSentText(raw.url),
    customHeaders: collect(asRecord(raw.customHeaders).headers, readHeaderName),
  };
}

/**
 * Sections that need the difference between missing and empty are passed on raw. The others go
 * through asRecord first, so their readers can access fields without checks.
 */
export const readModelConfig = (raw: RawRecord): ModelConfig => ({
  opencodeProviderKeys: collect(asRecord(raw.opencodeGo).providerKeys, readKeyName),
  tts: readTts(asRecord(raw.tts)),
  live: readLive(asRecord(raw.live)),
  image: readImage(asRecord(raw.imageGen)),
  video: readVideo(raw.videoGen),
  decider: readDecider(asRecord(raw.decider)),
  helpers: readHelpers(asRecord(raw.helpers)),
  box: readBox(raw.box),
  openaiCompat: readOpenaiCompat(asRecord(raw.openaiCompat)),
});
