/*
 * Checks which files count as documents that are only read, first by their names and then by how
 * their text begins.
 */
import { expect, test } from 'vitest';
import { isDocument } from './isDocument';

test.each([
  ...['letters/May.txt', 'Password policy.txt', 'README.md', 'Plan.DOCX', 'costs.csv', 'a.b.pdf'],
  ...['notes.markdown', 'film.srt', 'film.vtt', 'server.log', 'books.bib', 'tour.gpx'],
  ...['Customer requirements.txt', 'agents/prices.txt', 'Fotos [2024].jpg'],
  ...['(Draft) May.md', '2027.csv', '📌 Plan.md'],
])('%s is a document', (name) => {
  // Plain front matter passes, because no language follows the dashes on their line.
  expect(isDocument(`/home/ann/${name}`, '---\ntitle: May\n---\nHello')).toBe(true);
});

// The middle part betrays `notes.php.txt`, the trailing space spoils the ending of `letter.txt `,
// and the last three begin with a forbidden character.
test.each([
  ...['dist/tools.js', 'notes.py', 'lib/notes.ex', 'src/notes.clj', 'functions.php', 'bin/notes'],
  ...['package.json', 'index.html', 'Makefile', 'logo.svg', 'Plan.docm', 'letter.txt '],
  ...[
    'notes.php.txt',
    'requirements.txt',
    '--checkpoint-action=exec=sh a.md',
    '+!sh a.md',
    '|sh a.md',
  ],
])('%s is a program or tells one what to do', (name) => {
  // With an empty text, the name alone decides.
  expect(isDocument(`/home/ann/${name}`, '')).toBe(false);
});

test.each(['---js\n{ a: run() }\n---', '\uFEFF--- javascript\n'])(
  '%j is run by notes programs',
  (text) => {
    expect(isDocument('/home/ann/May.md', text)).toBe(false);
  },
);
