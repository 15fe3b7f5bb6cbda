/*
 * Turns what a user typed into a skill that can be stored. The source is first resolved to the URL
 * of one Markdown file, then downloaded with limits on time, size and redirects, and finally named
 * from its front matter or its address. A failure at any of these steps reaches the caller as an
 * ApiError about the field "source".
 */
import { decodeUrlPart } from '../../src/engine/decodeUrlPart';
import { ApiError } from '../base/http/apiError';
import { scaleTimeout } from '../base/scaleTimeout';
import type { Workspace } from '../context';
import type { NewSkill } from '../workspaces/skills/skills';
import { readFrontMatter } from '../workspaces/skills/skillText';
import { fetchNamedBy } from './connectors/namedAddresses';

const MAX_BYTES = 256 * 1024;
const TIMEOUT_MS = scaleTimeout(15_000);
const MAX_REDIRECTS = 5;

const createRefusal = (code: string, text: string) => new ApiError(400, code, text, 'source');

/**
 * Returns the URL of the file itself. GitHub shows it as part of a page, so its raw address is
 * used.
 */
export function skillUrlOf(source: string): URL {
  // The shorthand needs at least one slash, so "ann/tools" becomes a GitHub address, while "tea"
  // stays as it is, cannot be parsed as a URL and is refused.
  const address = /^[\w.-]+(?:\/[\w.-]+)+$/.test(source) ? `https://github.com/${source}` : source;
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || !/^https?:$/.test(url.protocol)) {
    throw createRefusal(
      'bad_source',
      'Give the address of a SKILL.md file, or OWNER/REPO on GitHub.',
    );
  }
  if (url.host === 'github.com') {
    // For "/ann/tools/tree/main/tea", rest is ["tree", "main", "tea"]: the branch is "main" and
    // the path is ["tea"], which gets SKILL.md appended. Without "tree" or "blob", HEAD selects
    // the default branch.
    const [owner, repo, ...rest] = url.pathname.split('/').filter(Boolean);
    const isPage = rest[0] === 'tree' || rest[0] === 'blob';
    const path = isPage ? rest.slice(2) : rest;
    if (!/\.md$/i.test(path.at(-1) ?? '')) path.push('SKILL.md');
    const filePath = [owner, repo, isPage ? rest[1] : 'HEAD', ...path].join('/');
    return new URL(`https://raw.githubusercontent.com/${filePath}`);
  }
  if (!/\.\w+$/.test(url.pathname)) url.pathname = `${url.pathname.replace(/\/$/, '')}/SKILL.md`;
  return url;
}

async function downloadText(w: Workspace, first: URL): Promise<string> {
  const sendRequest = fetchNamedBy(w, first.href);
  // One signal covers the whole chain of redirects and the reading of the body, so slow redirects
  // cannot add up to more than one timeout.
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  let url = first;
  // Allows the first request plus five redirects. A sixth redirect ends the loop and is refused
  // below.
  for (let step = 0; step <= MAX_REDIRECTS; step += 1) {
    const response = await sendRequest(url, { signal });
    const next =
      response.status >= 300 && response.status < 400 && response.headers.get('location');
    if (next) {
      await response.body?.cancel();
      // Location may be relative, so it is resolved against the URL that sent it.
      url = new URL(next, url);
      continue;
    }
    if (!response.ok) throw createRefusal('no_skill_there', 'There is no skill at this address.');
    const parts: Uint8Array[] = [];
    let size = 0;
    for await (const part of response.body ?? []) {
      // The size is counted while the body arrives, so an oversized file is dropped without being
      // held in memory as a whole.
      size += part.byteLength;
      if (size > MAX_BYTES)
        throw createRefusal('skill_too_large', 'This file is too large for a skill.');
      parts.push(part);
    }
    return Buffer.concat(parts).toString('utf8');
  }
  throw createRefusal('no_skill_there', 'There is no skill at this address.');
}

/** Downloads a skill. It stays disabled until the user has checked it. */
export async function fetchSkill(w: Workspace, source: string): Promise<NewSkill> {
  const url = skillUrlOf(source);
  // Refusals keep their own code. Other errors, such as a failed connection or the timeout, become
  // "source_unreachable".
  const text = await downloadText(w, url).catch((error) => {
    throw error instanceof ApiError
      ? error
      : createRefusal('source_unreachable', 'Nothing answers at this address.');
  });
  if (!text.trim() || /^\s*<(?:!doctype|html)/i.test(text)) {
    throw createRefusal('no_skill_there', 'This address shows a page, not a skill.');
  }
  // Without a name in the front matter, "/skills/tea/SKILL.md" gives "tea" and "/tea.md" gives
  // "tea" once the ending is removed. If no part is left, the host is the name.
  const folders = url.pathname.split('/').filter((part) => part && !/^skill\.md$/i.test(part));
  const name = readFrontMatter(text, 'name') || decodeUrlPart(folders.at(-1) ?? url.host);
  return { name: name.replace(/\.md$/i, '').slice(0, 120), text, source, isEnabled: false };
}
