/*
 * Guards the catalogue at three levels: the data of the built-in services, the manifests built
 * from their templates, and the live list that mixes in published aggregators. The first two use
 * the statically imported ConnectorCatalog, which is fixed once loaded. The live list depends on
 * environment variables and on module state, so its tests import the modules again through load.
 * The expected counts, ports and positions are written out, so a change to the entries usually
 * needs a matching change here.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { loopbackPortFor } from '../../engine/connectors/oauthCallback';
import type { ConnectorSpec } from '../../engine/connectors/types';
import { sha256Hex } from '../../engine/sha256Hex';
import { isReadOnlyScopeSet, setupConsoleUrl } from '../setup/checks';
import { buildMintManifest } from '../setup/mintManifest';
import { ConnectorCatalog } from './catalog';
import { CONNECTOR_GROUPS, effectiveConnectorGroup } from './groups';
import { CONNECTOR_ICONS } from './icons';
import {
  connectorCategoryText,
  connectorFieldText,
  connectorNoticeText,
  connectorSubtitleText,
  localizedConnectorName,
} from './texts';

/**
 * Tallies equal values, for example a, b, a becomes { a: 2, b: 1 }. Values that do not occur have
 * no key, so toEqual also fails when an unexpected group or mode turns up.
 */
const count = <T extends string>(values: T[]) =>
  Object.fromEntries(
    [...new Set(values)].map((one) => [one, values.filter((v) => v === one).length]),
  );

describe('the built-in services', () => {
  it('have the expected number in each group, release and sign-in mode', () => {
    // Comparing the size of a Set catches duplicate IDs as well as a wrong total. The three
    // tallies below must each add up to the same 51, for example 33 + 10 + 4 + 3 + 1 for the
    // sign-in modes, so a new service changes all of them.
    expect(new Set(ConnectorCatalog.map(({ id }) => id)).size).toBe(51);
    expect(count(ConnectorCatalog.map(({ authMode }) => authMode))).toEqual({
      oauth_dcr: 33,
      mint_stdio: 10,
      oauth_static_app: 4,
      api_key_vault: 3,
      local_stdio: 1,
    });
    expect(count(ConnectorCatalog.map(effectiveConnectorGroup))).toEqual({
      core: 20,
      dcr_bonus: 9,
      mint_readonly: 9,
      aggregators: 5,
      finance: 4,
      oauth_app_wave15: 4,
    });
    // The release is optional, and the default gives entries without one a countable key.
    expect(count(ConnectorCatalog.map(({ release = 'none' }) => release))).toEqual({
      none: 23,
      wave2a: 12,
      mint658: 5,
      local658: 1,
      wave3a: 10,
    });
  });

  it.each(ConnectorCatalog.map((spec) => [spec.id, spec] as const))(
    '%s has complete and valid data',
    (id, spec) => {
      expect(id).toMatch(/^[a-z][a-z0-9-]{1,63}$/);
      // The catalogue sets this to false for its entries, whatever they declare themselves.
      expect(spec.enabled).toBe(false);
      expect(CONNECTOR_ICONS).toHaveProperty(spec.icon);
      expect(CONNECTOR_GROUPS.map((group) => group.id)).toContain(spec.group);
      const parts = {
        key: 'api_key_vault',
        mint: 'mint_stdio',
        oauthApp: 'oauth_static_app',
        local: 'local_stdio',
      };
      // Works in both directions: an entry must have the part that belongs to its sign-in mode and
      // must not have any of the other three. An oauth_dcr entry therefore has none of them. The
      // part name is in both arrays so that a failure shows which one is wrong.
      for (const [part, mode] of Object.entries(parts)) {
        expect([part, part in spec]).toEqual([part, spec.authMode === mode]);
      }
      const addresses = [spec.url, ...(spec.regions ?? []).map(({ url }) => url)];
      // A missing address is allowed here, because the next test lists the remote services that
      // have none.
      for (const url of addresses) if (url) expect(new URL(url).protocol).toBe('https:');
      if (spec.regions)
        expect(spec.regions.map((region) => region.id)).toContain(spec.defaultRegion);
      if (spec.dcrScopes) expect(isReadOnlyScopeSet(spec.dcrScopes)).toBe(true);
    },
  );

  it('have an address, except for those that the deployment configures', async () => {
    const isRemote = ({ authMode }: ConnectorSpec) => !/stdio/.test(authMode);
    // Both stdio modes are left out, since those services run without a remote address. The two
    // that remain explain the live list below: 51 built-in services minus 2 gives 49.
    const without = ConnectorCatalog.filter((spec) => isRemote(spec) && !spec.url);
    expect(without.map(({ id }) => id)).toEqual(['treg', 'vantrel']);
  });

  it('have English texts without Russian words', () => {
    const texts = ConnectorCatalog.flatMap((spec) => [
      localizedConnectorName(spec, 'en'),
      connectorSubtitleText(spec, 'en') ?? '',
      connectorCategoryText(spec, 'en'),
      connectorNoticeText(spec, 'en'),
      connectorFieldText(spec.mint?.customDomain?.label, 'en'),
      connectorFieldText(spec.mint?.customDomain?.helpText, 'en'),
      connectorFieldText(spec.oauthApp?.scopesNote, 'en'),
    ]);
    // A Russian text without an English counterpart shows up in this list. The letter ё is named
    // separately because it lies outside the range а-я.
    expect(texts.filter((text) => /[а-яё]/i.test(text))).toEqual([]);
    // The reverse check: a Russian notice without any Cyrillic letter suggests that an English
    // text was put in its place.
    const russian = ConnectorCatalog.map((spec) => connectorNoticeText(spec, 'ru'));
    expect(russian.filter((text) => !/[а-яё]/i.test(text))).toEqual([]);
  });

  it('use the documented callback address to sign in with a company app', () => {
    // The port is derived from the service URL, so editing a URL can move the port. The stored
    // callback address would then no longer match, which the loop below detects.
    const apps = ConnectorCatalog.flatMap(({ id, url = '', oauthApp }) =>
      oauthApp ? [[id, loopbackPortFor(url), oauthApp] as const] : [],
    );
    expect(apps.map(([id, port]) => [id, port])).toEqual([
      ['google-workspace', 35381],
      ['slack-mcp', 36284],
      ['hubspot-mcp', 34684],
      ['microsoft-365', 33871],
    ]);
    for (const [, port, app] of apps) {
      const callback = `http://127.0.0.1:${port}/mcp-oauth/callback`;
      expect(app.redirectUris.localLoopback).toBe(callback);
      expect(isReadOnlyScopeSet(app.readOnlyScopes)).toBe(true);
      // Getting the same address back shows that setupConsoleUrl accepts it without altering it.
      expect(setupConsoleUrl(app.setupDocsUrl)).toBe(app.setupDocsUrl);
    }
    expect(loopbackPortFor('')).toBe(36261);
  });
});

/**
 * Only mint_stdio entries have a mint part, as checked above, so these are the 10 templates.
 */
const templates = ConnectorCatalog.filter(({ mint }) => mint);

describe('manifests', () => {
  it.each(templates.filter(({ mint }) => mint?.rawManifestJson))(
    'the stored manifest of $id matches its hash',
    async (spec) => {
      const built = buildMintManifest(spec);
      // If building fails, the error text is hashed instead, and the test then fails at the hash
      // comparison.
      const text = built.ok ? built.canonicalJson : built.error;
      expect(sha256Hex(text)).toBe(spec.mint?.expectedManifestSha256);
      expect(built).toMatchObject({ manifest: JSON.parse(text) });
      // The stored text has `allowedHosts` on one line and everything else on several.
      // `JSON.stringify` would produce another text with another hash.
      expect(text).toMatch(/^ {2}"allowedHosts": \["[a-z.-]+"\],$/m);
      // The final line break belongs to the hashed text, so removing it would change the hash.
      expect(text.endsWith('}\n')).toBe(true);
    },
  );

  it('the template for a custom domain is filled in with that host, in a fixed order', () => {
    const zendesk = templates.find(({ id }) => id === 'zendesk-support-readonly') as ConnectorSpec;
    // The input has spaces, capitals and a trailing dot on purpose. All of them must be gone from
    // the host, which then appears in both baseUrl and allowedHosts.
    const built = buildMintManifest(zendesk, ' Acme.Zendesk.com. ');
    expect(built).toMatchObject({ ok: true, host: 'acme.zendesk.com' });
    // The first 41 lines end at the opening brace of the second endpoint, enough to fix the key
    // order and the indentation. Here allowedHosts takes three lines, unlike in the stored
    // manifests. If building fails, the left side is false and the comparison fails.
    expect(built.ok && built.canonicalJson.split('\n').slice(0, 41).join('\n')).toBe(`{
  "serviceId": "zendesk-support-readonly",
  "version": "1.0.0",
  "baseUrl": "https://acme.zendesk.com/api/v2",
  "allowedHosts": [
    "acme.zendesk.com"
  ],
  "auth": {
    "type": "bearer",
    "envName": "TOLVA_CM_ZENDESK_BEARER_TOKEN"
  },
  "endpoints": [
    {
      "id": "list_tickets",
      "method": "GET",
      "access": "read",
      "pathTemplate": "/tickets.json",
      "inputSchema": {
        "type": "object",
        "properties": {
          "page": {
            "type": "integer",
            "location": "query",
            "minimum": 1,
            "maximum": 100
          },
          "per_page": {
            "type": "integer",
            "location": "query",
            "minimum": 1,
            "maximum": 50
          }
        },
        "required": []
      },
      "responseLimits": {
        "timeoutMs": 12000,
        "maxBytes": 262144
      }
    },
    {`);
  });
});

describe('the live list of services', () => {
  // Removes the stubbed addresses, which would otherwise raise the counts in later tests from 49
  // to 51.
  afterEach(() => vi.unstubAllEnvs());

  async function load(env: Record<string, string> = {}) {
    // The addresses are read while their module is evaluated, so the order matters: reset, stub
    // the variables, then import. Both imports follow the same reset and share one aggregators
    // module, without which publish would not reach the listener in catalog.ts.
    vi.resetModules();
    for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value);
    const { connectorCatalog } = await import('./catalog');
    const { parseAggregatorCatalog, setAggregatorEntries } = await import('./aggregators');
    // Goes through the real parser, so order_after is lowercased and validated as in a published
    // file. An entry given without it is placed after zapier.
    const publish = (...entries: [id: string, orderAfter?: string][]) =>
      setAggregatorEntries(
        parseAggregatorCatalog({
          aggregators: entries.map(([id, orderAfter]) => ({
            card_id: id,
            health_id: id,
            name: id,
            subtitle_ru: 'а',
            subtitle_en: 'a',
            notice_ru: 'а',
            notice_en: 'a',
            mcp_url: `https://${id}.example/mcp`,
            order_after: orderAfter,
          })),
        }),
      );
    // ids is a function so that it reads the array at the time of the call, after any publishing.
    return { connectorCatalog, publish, ids: () => connectorCatalog.map(({ id }) => id) };
  }

  it('offers only services whose address is configured', async () => {
    const { ids } = await load();
    expect(ids()).toHaveLength(49);
    const addresses = {
      VITE_TOLVA_TREG_MCP: 'https://treg.example/mcp/',
      VITE_TOLVA_CONCIERGE_MCP: 'https://concierge.example/mcp',
    };
    expect((await load(addresses)).ids()).toHaveLength(51);
  });

  it('inserts published aggregators after the entries that they name', async () => {
    const { connectorCatalog, publish, ids } = await load();
    // Keeps the reference from before publishing. The check below passes only if that same array
    // is updated in place.
    const held = connectorCatalog;
    // Entries are inserted one by one, so a later one lands closer to the shared anchor: one, then
    // two, then later all go directly after zapier, which gives later, two, three, one. The second
    // zapier is skipped as a duplicate. The entry last names later before that exists, so it goes
    // to the end, while the invalid "x y" falls back to zapier.
    publish(
      ['one'],
      ['two', 'ZAPIER'],
      ['three', 'two'],
      ['zapier'],
      ['last', 'later'],
      ['later', 'x y'],
    );
    expect(held.map(({ id }) => id).slice(-14)).toEqual([
      ...['craft-anything-mcp', 'zapier', 'later', 'two', 'three', 'one', 'ifttt', 'canva'],
      ...['higgsfield', 'miro', 'granola', 'webflow', 'context7', 'last'],
    ]);
    // Publishing nothing removes the five added entries, because the list is rebuilt from the
    // built-in services and not patched.
    publish();
    expect(ids()).toHaveLength(49);
  });
});
