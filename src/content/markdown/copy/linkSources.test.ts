/*
 * Checks which links of an answer become sources, with what label, and how many at most. The cases
 * cover Markdown links, bare addresses and labels in parentheses, as well as links that must be
 * left out.
 */
import { describe, expect, it } from 'vitest';
import { linkSources } from './linkSources';

describe('the sources of an answer', () => {
  const urls = (text: string) => linkSources(text).map(({ url }) => url);

  it('lists each link once, labelled with its link text', () => {
    const text =
      'https://www.a.example/b. Then [**The** page](https://a.example/b/#c) and (Docs)(https://d.example).';
    expect(linkSources(text)).toMatchObject([
      { url: 'https://www.a.example/b', host: 'a.example', label: 'The page', letter: 'A' },
      { url: 'https://d.example', label: 'Docs' },
    ]);
  });

  // Balanced parentheses belong to an address, a surplus closing one does not. In the last case
  // the second address follows a full stop directly, which rules it out.
  it.each([
    ['in code: `https://a.example`\n```\nhttps://b.example\n```', []],
    ['mailto:a@b.example and [x](mailto:a@b.example)', []],
    [
      '(see https://a.example/b_(c)) «https://d.example»',
      ['https://a.example/b_(c)', 'https://d.example'],
    ],
    [
      '[c](https://a.example/b_(c)) and (d)(https://a.example/d_(e))',
      ['https://a.example/b_(c)', 'https://a.example/d_(e)'],
    ],
    ['**https://a.example/b**, x.https://no.example', ['https://a.example/b']],
  ])('finds the web links in %j', (text, expected) => {
    expect(urls(text)).toEqual(expected);
  });

  it('lists at most 24 links', () => {
    const text = Array.from({ length: 30 }, (_, index) => `https://a${index}.example`).join(' ');
    expect(urls(text)).toHaveLength(24);
  });
});
