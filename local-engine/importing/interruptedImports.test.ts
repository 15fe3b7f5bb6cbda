/*
 * Checks that an import which loses power several times ends with the same contents as one that
 * runs through. Two engines get the same documents: one is left in peace, the other is cut off
 * three times for each edition and then imports completely. Its state is kept between the
 * attempts, so each one has to continue from what the last one left. The second edition changes
 * some texts and keeps others, which tests updates as well.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { packageToMigration } from '../../src/engine/migration/packageToMigration';
import { convertExportZip } from '../../src/migration/converters/convertExportZip';
import { readAgentExportText } from '../../src/migration/converters/readAgentExportText';
import { createZip } from '../../src/migration/testing/writeZip';
import { hashOf } from '../base/ids';
import { TestEngine } from '../testEngine';

const list = <Item>(length: number, create: (index: number) => Item): Item[] =>
  Array.from({ length }, (_, index) => create(index));
const words = 'Quinces rest in the cellar until the frost has gone. ';

/**
 * The edition changes the prompts and the documents. Document 3 repeats the sentence 60 times in
 * edition 1 and 120 times in edition 2, while document 0 is empty in both. Every third chat names
 * p2, a project that the archive does not contain.
 */
const convertArchive = (edition: number) =>
  convertExportZip(
    createZip({
      'users.json': [{ uuid: 'ada' }],
      'memories.json': [{ conversations_memory: list(100, (at) => `- Fact ${at}`).join('\n') }],
      'projects.json': list(2, (at) => ({
        uuid: `p${at}`,
        name: `Project ${at}`,
        prompt_template: `Be kind in ${edition}.`,
        docs: list(60, (doc) => ({
          filename: `${doc}.md`,
          content: words.repeat(doc * 20 * edition),
        })),
      })),
      'conversations.json': list(80, (at) => ({
        uuid: `c${at}`,
        name: `Chat ${at}`,
        project_uuid: `p${at % 3}`,
        chat_messages: list(10, (line) => ({ uuid: `c${at}-${line}`, text: `${words}${line}` })),
      })),
    }),
    Date.UTC(2026, 0),
  );

/** Two of these bots have the same name, and some routines become lines of a note. */
function describeBots(edition: number) {
  // Routines 0 and 1 of each four change with the edition, 2 and 3 do not. As even ones have a
  // cron and odd ones a trigger, both kinds occur changed and unchanged.
  const bots = ['Помощник', 'Помощник', 'Cook'].map((name, at) => ({
    name,
    instructions: `You are number ${at}.`,
    memories: list(30, (fact) => `Number ${at} knows ${fact}`),
    skills: list(30, (skill) => ({ name: `Skill ${skill}`, instructions: `${at} ${edition}` })),
    routines: list(40, (routine) => ({
      name: `Routine ${routine}`,
      prompt: `Do ${at} ${routine % 4 < 2 ? edition : ''}`,
      ...(routine % 2 === 0 ? { cron: '0 9 * * *' } : { trigger: 'event' }),
    })),
  }));
  const text = JSON.stringify({ format: 'grok-bot-export', version: 1, bots });
  return packageToMigration({ ...readAgentExportText(text).document }, 'grok_bot');
}

const importDocument = (tolva: TestEngine, document: object) =>
  tolva.call('POST', '/api/tolva-migration/import', { document });

/** Lists everything that an import has brought, each with the name and instructions of its bot. */
function listContents({ engine: { db } }: TestEngine): string[] {
  // These are SQL expressions. IFNULL keeps a thread without messages from making its whole part
  // null.
  const parts = {
    skills: 'skills.name || text || isEnabled',
    routines: 'routines.name || prompt || schedule || isEnabled',
    notes: 'path || text',
    threads: `title || IFNULL((SELECT group_concat(messages.record ->> '$.text')
      FROM messages WHERE threadId = threads.id), '')`,
  };
  // Ids are left out, so only contents count. The hash covers the whole part, so a difference
  // after the first 60 characters is noticed too.
  return Object.entries(parts).flatMap(([table, columns]) =>
    db
      .all<{ part: string }>(
        `SELECT bots.record ->> 'name' || IFNULL(bots.record ->> 'instructions', '') || ${columns}
          AS part FROM bots JOIN ${table} ON botId = bots.id
          WHERE bots.record ->> 'name' <> 'Tolva' ORDER BY part`,
      )
      .map(({ part }) => `${table}: ${part.slice(0, 60)} ${hashOf(part)}`),
  );
}

test.each([
  ['an archive', convertArchive],
  ['a file of bots', describeBots],
])(
  'an import of %s that is cut off again and again ends like an undisturbed one',
  async (_, convert) => {
    const calm = await TestEngine.start();
    let tolva = await TestEngine.start();
    for (const edition of [1, 2]) {
      const document = await convert(edition);
      const start = performance.now();
      await importDocument(calm, document);
      const duration = performance.now() - start;
      // If the calm import took 400 ms, the power fails after 100, 200 and 300 ms.
      for (const part of [0.25, 0.5, 0.75]) {
        // The request may fail when the power is cut, so its error is caught from the start.
        const importing = importDocument(tolva, document).catch(() => {});
        await wait(duration * part);
        tolva = await tolva.cutPower();
        await importing;
      }
      await importDocument(tolva, document);
    }
    expect(listContents(tolva)).toEqual(listContents(calm));
    await Promise.all([calm.remove(), tolva.remove()]);
  },
);
