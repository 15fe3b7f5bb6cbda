/**
 * Examples from the specification of GitHub Flavored Markdown: tables, task lists, strikethrough
 * and bare URLs.
 */
export const githubExamples: [markdown: string, html: string][] = [
  [
    '| foo | bar |\n| --- | --- |\n| baz | bim |',
    '<table><tr><th>foo</th><th>bar</th></tr><tr><td>baz</td><td>bim</td></tr></table>',
  ],
  [
    '| abc | defghi |\n:-: | -----------:\nbar | baz',
    '<table><tr><th>abc</th><th>defghi</th></tr><tr><td>bar</td><td>baz</td></tr></table>',
  ],
  [
    '| f\\|oo  |\n| ------ |\n| b `\\|` az |\n| b **\\|** im |',
    '<table><tr><th>f|oo</th></tr><tr><td>b <code>|</code> az</td></tr><tr><td>b <strong>|</strong> im</td></tr></table>',
  ],
  [
    '| abc | def |\n| --- | --- |\n| bar | baz |\n> bar',
    '<table><tr><th>abc</th><th>def</th></tr><tr><td>bar</td><td>baz</td></tr></table><blockquote><p>bar</p></blockquote>',
  ],
  [
    '| abc | def |\n| --- | --- |\n| bar | baz |\nbar\n\nbar',
    '<table><tr><th>abc</th><th>def</th></tr><tr><td>bar</td><td>baz</td></tr><tr><td>bar</td><td></td></tr></table><p>bar</p>',
  ],
  ['| abc | def |\n| --- |\n| bar |', '<p>| abc | def | | --- | | bar |</p>'],
  [
    '| abc | def |\n| --- | --- |\n| bar |\n| bar | baz | boo |',
    '<table><tr><th>abc</th><th>def</th></tr><tr><td>bar</td><td></td></tr><tr><td>bar</td><td>baz</td></tr></table>',
  ],
  ['| abc | def |\n| --- | --- |', '<table><tr><th>abc</th><th>def</th></tr></table>'],
  ['- [ ] foo\n- [x] bar', '<ul><li><input>foo</li><li><input checked>bar</li></ul>'],
  [
    '- [x] foo\n  - [ ] bar\n  - [x] baz\n- [ ] bim',
    '<ul><li><input checked>foo<ul><li><input>bar</li><li><input checked>baz</li></ul></li><li><input>bim</li></ul>',
  ],
  ['~~Hi~~ Hello, ~there~ world!', '<p><del>Hi</del> Hello, ~there~ world!</p>'],
  ['This ~~has a\n\nnew paragraph~~.', '<p>This ~~has a</p><p>new paragraph~~.</p>'],
  ['This will ~~~not~~~ strike.', '<p>This will ~~~not~~~ strike.</p>'],
];

/** The expected link targets of bare URLs. */
export const githubUrls: [markdown: string, addresses: string[]][] = [
  ['www.commonmark.org', ['http://www.commonmark.org']],
  ['Visit www.commonmark.org/help for more.', ['http://www.commonmark.org/help']],
  ['Visit www.commonmark.org.', ['http://www.commonmark.org']],
  ['Visit www.commonmark.org/a.b.', ['http://www.commonmark.org/a.b']],
  [
    '(www.google.com/search?q=Markup+(business))',
    ['http://www.google.com/search?q=Markup+(business)'],
  ],
  [
    'www.google.com/search?q=Markup+(business)))',
    ['http://www.google.com/search?q=Markup+(business)'],
  ],
  ['www.google.com/search?q=(business))+ok', ['http://www.google.com/search?q=(business))+ok']],
  ['www.google.com/search?q=commonmark&hl;', ['http://www.google.com/search?q=commonmark']],
  ['www.commonmark.org/he<lp', ['http://www.commonmark.org/he']],
  ['http://commonmark.org', ['http://commonmark.org']],
  [
    '(Visit https://encrypted.google.com/search?q=Markup+(business))',
    ['https://encrypted.google.com/search?q=Markup+(business)'],
  ],
  ['foo@bar.baz', ['mailto:foo@bar.baz']],
  [
    "hello@mail+xyz.example isn't valid, but hello+xyz@mail.example is.",
    ['mailto:hello+xyz@mail.example'],
  ],
  [
    'a.b-c_d@a.b a.b-c_d@a.b. a.b-c_d@a.b- a.b-c_d@a.b_',
    ['mailto:a.b-c_d@a.b', 'mailto:a.b-c_d@a.b'],
  ],
];
