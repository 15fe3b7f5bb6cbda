/*
 * Turns what a user typed into the address of a raw skill file, downloads it within limits and
 * gives back a skill that is switched off. fetchSkill leads: addressOfSkill settles the address,
 * readText follows redirects and collects the body, and the name comes from the head of the text
 * or else from the address. A download that fails leaves as a Refusal, whatever broke.
 */
import { decodePart } from '../../src/engine/decodePart';
import { Refusal } from '../base/http/refusal';
import { patient } from '../base/patience';
import type { Workspace } from '../context';
import type { NewSkill } from '../homes/skills/skills';
import { readHead } from '../homes/skills/skillText';
import { outsideFetch } from './connectors/outside';

const MAX_BYTES = 256 * 1024;
const PATIENCE_MS = patient(15_000);
const MOST_REDIRECTS = 5;

const refuse = (code: string, text: string) => new Refusal(400, code, text, 'source');

/** A page of GitHub shows a file among other things; the file itself lies elsewhere. */
export function addressOfSkill(source: string): URL {
  // Words joined by slashes, without a scheme, count as a path on GitHub.
  const address = /^[\w.-]+(?:\/[\w.-]+)+$/.test(source) ? `https://github.com/${source}` : source;
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || !/^https?:$/.test(url.protocol)) {
    throw refuse('bad_source', 'Give the address of a SKILL.md file, or OWNER/REPO of GitHub.');
  }
  if (url.host === 'github.com') {
    const [owner, repo, ...rest] = url.pathname.split('/').filter(Boolean);
    const isPage = rest[0] === 'tree' || rest[0] === 'blob';
    // After tree or blob comes the ref, then the path: OWNER/REPO/tree/main/pdf becomes
    // OWNER/REPO/main/pdf/SKILL.md.
    const path = isPage ? rest.slice(2) : rest;
    if (!/\.md$/i.test(path.at(-1) ?? '')) path.push('SKILL.md');
    const place = [owner, repo, isPage ? rest[1] : 'HEAD', ...path].join('/');
    return new URL(`https://raw.githubusercontent.com/${place}`);
  }
  if (!/\.\w+$/.test(url.pathname)) url.pathname = `${url.pathname.replace(/\/$/, '')}/SKILL.md`;
  return url;
}

async function readText(w: Workspace, first: URL): Promise<string> {
  const ask = outsideFetch(w);
  // One signal covers all redirects and the body, so a chain of slow answers cannot stretch the
  // wait.
  const signal = AbortSignal.timeout(PATIENCE_MS);
  let url = first;
  // Step 0 is the first request, so five redirects are followed and a sixth ends in the refusal
  // below the loop.
  for (let step = 0; step <= MOST_REDIRECTS; step += 1) {
    const answer = await ask(url, { signal });
    const next = answer.status >= 300 && answer.status < 400 && answer.headers.get('location');
    if (next) {
      await answer.body?.cancel();
      url = new URL(next, url);
      continue;
    }
    if (!answer.ok) throw refuse('no_skill_there', 'There is no skill at this address.');
    const parts: Uint8Array[] = [];
    let size = 0;
    for await (const part of answer.body ?? []) {
      size += part.byteLength;
      if (size > MAX_BYTES) throw refuse('skill_too_large', 'This file is too large for a skill.');
      parts.push(part);
    }
    // Joined before decoding, since a character of several bytes may be split between two parts.
    return Buffer.concat(parts).toString('utf8');
  }
  throw refuse('no_skill_there', 'There is no skill at this address.');
}

/** Brings a skill from its address. It stays off until the user has looked at it. */
export async function fetchSkill(w: Workspace, source: string): Promise<NewSkill> {
  const url = addressOfSkill(source);
  const text = await readText(w, url).catch((error) => {
    throw error instanceof Refusal
      ? error
      : refuse('source_unreachable', 'Nobody answers at this address.');
  });
  if (!text.trim() || /^\s*<(?:!doctype|html)/i.test(text)) {
    throw refuse('no_skill_there', 'This address shows a page and no skill.');
  }
  const folders = url.pathname.split('/').filter((part) => part && !/^skill\.md$/i.test(part));
  // Without a name in its head, a file at /skills/pdf/SKILL.md is called pdf.
  const name = readHead(text, 'name') || decodePart(folders.at(-1) ?? url.host);
  return { name: name.replace(/\.md$/i, '').slice(0, 120), text, source, isEnabled: false };
}
