// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { embedSnippet } from './InvitePanel';

it('escapes names in the HTML embed snippet', () => {
  // Set before the first call, because the expected address contains this host.
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
  expect(embedSnippet('legal-helper', null)).toBe(
    '<a href="https://cloud.example/bots/legal-helper" target="_blank" rel="noopener">Try in Tolva →</a>',
  );
  // Parsing the snippet as real HTML shows what a browser would build from it. One element and
  // exactly three attributes prove that neither the tag in the slug nor the quote in the creator
  // id broke out.
  const host = document.createElement('div');
  host.innerHTML = embedSnippet('a"><img src=x>/b', "' onclick='x&y=1");
  expect(host.querySelectorAll('*')).toHaveLength(1);
  const link = host.querySelector('a');
  expect(link?.getAttributeNames()).toEqual(['href', 'target', 'rel']);
  const { pathname, searchParams } = new URL(link?.href ?? '');
  expect(decodeURIComponent(pathname)).toBe('/bots/a"><img src=x>/b');
  expect(searchParams.get('ref')).toBe("' onclick='x&y=1");
  vi.unstubAllEnvs();
});
