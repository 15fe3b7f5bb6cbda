import { expect, test } from 'vitest';
import { isDocument } from './isDocument';

test.each([
  ...['letters/May.txt', 'Password policy.txt', 'README.md', 'Plan.DOCX', 'costs.csv', 'a.b.pdf'],
  ...['Customer requirements.txt', 'claude visits.md', 'agents/prices.txt', 'Fotos [2024].jpg'],
])('%s is a document', (name) => {
  expect(isDocument(`/home/ann/${name}`)).toBe(true);
});

test.each([
  ...['dist/tools.js', 'notes.py', 'lib/notes.ex', 'src/notes.clj', 'functions.php', 'bin/notes'],
  ...['package.json', 'index.html', 'Makefile', 'logo.svg', 'Plan.docm', 'letter.txt '],
  ...['requirements.txt', 'dev-requirements.txt', 'requirements/dev.txt', 'constraints-3.12.txt'],
  ...['CMakeLists.txt', 'AGENTS.md', 'CLAUDE.local.md', 'gemini.md', 'skills/letters/SKILL.md'],
  ...['.github/prompts/a.md', 'src/python.instructions.md', 'notes.egg-info/entry_points.txt'],
])('%s is a program or tells one what to do', (name) => {
  expect(isDocument(`/home/ann/${name}`)).toBe(false);
});
