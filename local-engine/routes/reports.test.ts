/*
 * Tests reports and feedback from the request to their arrival. A small HTTP server plays the
 * receiver: it keeps each body it gets in received and answers with the current status. Both are
 * set anew before each test, and a test can change status halfway to play a failing receiver.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { recordCrash } from '../integrations/reports/crashes';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
let receiver: Server;
let received: unknown[];
let status: number;
beforeEach(async () => {
  [received, status] = [[], 200];
  receiver = createServer(async (request, answer) => {
    const pieces: Buffer[] = [];
    // A body may arrive in several pieces, so it is parsed only when complete.
    for await (const piece of request) pieces.push(piece);
    received.push(JSON.parse(Buffer.concat(pieces).toString()));
    answer.writeHead(status).end();
  });
  // Port 0 lets the system choose a free port. The number is known only once the server listens,
  // and the engine needs it for its reportsUrl.
  await new Promise<void>((resolve) => receiver.listen(0, '127.0.0.1', resolve));
  const { port } = receiver.address() as AddressInfo;
  tolva = await TestEngine.start({ reportsUrl: `http://127.0.0.1:${port}` });
});
afterEach(async () => {
  receiver.close();
  await tolva.remove();
});

const submit = (body: object) => tolva.call('POST', '/api/tolva-reports/submit', body);
/**
 * Holds a password within the text and a field that no report has, to show that the first is
 * masked and the second dropped.
 */
const bug = { kind: 'bug', description: 'My password: hunter2 fails', secretField: 'x' };

test('sends exactly the report shown in the preview, and only with consent', async () => {
  recordCrash(tolva.folder, new Error('broken for anna@example.org'));
  const wanted = { ...bug, includeTechLogs: true };
  const { payload } = (await submit({ ...wanted, previewOnly: true })).body;
  expect(payload).toMatchObject({ description: 'My password: [secret] fails' });
  expect(payload).not.toHaveProperty('secretField');
  expect((payload as { techLogTail: string }).techLogTail).toContain('broken for [email]');
  // The same report without consent is refused. The empty list after it shows that the preview
  // sent nothing either.
  expect(await submit(wanted)).toMatchObject({ status: 400, body: { code: 'opt_in_required' } });
  expect(received).toEqual([]);

  const { body } = await submit({ ...wanted, optInConfirmed: true });
  expect(body).toMatchObject({ ok: true, reportId: expect.any(String), deduplicated: false });
  // Compares the whole body, so any field that the preview did not show would fail the test.
  expect(received).toEqual([payload]);
});

test('lists each crash once, until it is reported or dismissed', async () => {
  // Three crashes with two different texts. The list should have two entries, the latest first.
  for (const text of ['first', 'second', 'second']) recordCrash(tolva.folder, new Error(text));
  const list = async () => {
    const { body } = await tolva.call<{ crashes: { crashId: string; summary: string }[] }>(
      'GET',
      '/api/tolva-reports/pending-crashes',
    );
    return body.crashes;
  };
  const [second, first, ...others] = await list();
  expect([second?.summary, first?.summary, others]).toEqual(['second', 'first', []]);
  const report = { kind: 'crash', crashId: second?.crashId, optInConfirmed: true };
  // What a full disk leaves of an earlier report.
  mkdirSync(join(tolva.folder, 'reports'));
  // An empty file is not valid JSON. It must not keep the next report from being sent.
  writeFileSync(join(tolva.folder, 'reports', 'cut-off.json'), '');
  const { reportId } = (await submit(report)).body;
  // Sending the same crash again gives the first report id back, and the receiver still has just
  // one report.
  expect((await submit(report)).body).toEqual({ ok: true, reportId, deduplicated: true });
  expect(received).toHaveLength(1);
  // One crash has been reported and the other is dismissed here, so both ways out of the list are
  // covered.
  await tolva.call('POST', `/api/tolva-reports/dismiss/${first?.crashId}`, {});
  expect(await list()).toEqual([]);
});

test('returns an error if a report is not accepted, and limits how many can be sent', async () => {
  status = 500;
  const sent = { ...bug, optInConfirmed: true };
  expect(await submit(sent)).toMatchObject({ status: 502, body: { code: 'report_rejected' } });
  status = 200;
  const answers = [];
  // The refused report above counts too: with it, the four accepted ones make five, and the sixth
  // attempt gets 429.
  for (let count = 0; count < 5; count += 1) answers.push((await submit(sent)).status);
  expect(answers).toEqual([200, 200, 200, 200, 429]);
});

test('sends feedback to the receiver of reports', async () => {
  const text = 'More colours, please. anna@example.org';
  expect((await tolva.call('POST', '/api/feedback', { text })).body).toEqual({ ok: true });
  expect(received).toMatchObject([
    { kind: 'feedback', description: 'More colours, please. [email]' },
  ]);
  status = 500;
  expect((await tolva.call('POST', '/api/feedback', { text })).status).toBe(502);
});

test('without a receiver, rejects reports and feedback and lists no crashes', async () => {
  // A second engine without reportsUrl. The shared cleanup does not know it, so the test removes
  // it itself.
  const silent = await TestEngine.start();
  // A crash must exist, otherwise the empty list at the end would prove nothing.
  recordCrash(silent.folder, new Error('broken'));
  const sent = { ...bug, optInConfirmed: true };
  const refused = await silent.call('POST', '/api/tolva-reports/submit', sent);
  expect(refused).toMatchObject({ status: 404, body: { code: 'not_available' } });
  expect((await silent.call('POST', '/api/feedback', { text: 'Nice' })).status).toBe(404);
  const { body } = await silent.call('GET', '/api/tolva-reports/pending-crashes');
  expect(body).toEqual({ ok: true, crashes: [] });
  await silent.remove();
});
