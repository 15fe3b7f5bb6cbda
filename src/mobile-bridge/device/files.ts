/*
 * Keeps attachments in one folder per account scope, as a data file and a metadata file that share
 * a generated name. Staging writes both and returns the metadata, whose opaqueRef is what a caller
 * later needs to read the data. Listing finds attachments through their metadata files alone, so
 * nothing is held in memory between calls.
 */
import { newUuid } from '../../engine/newUuid';
import type { NativePlatform } from '../nativePlatform';

const MAX_SINGLE_FILE_BYTES = 262_144_000;

interface StagedAttachmentMeta {
  opaqueRef: string;
  accountScope: string;
  fileName: string;
  mimeType: string;
  sizeBytes: number;
  createdAt: number;
}

interface StagedAttachment {
  accountScope?: string;
  fileName?: string;
  mimeType?: string;
  base64Data: string;
  sizeBytes: number;
}

/**
 * Turns a scope into a single path segment, so 'me/x y' becomes 'me_x_y'. Dots are allowed, so '.'
 * and '..' need the extra check, or the path would point to another folder.
 */
function safeAccountSegment(scope: unknown): string {
  const segment = String(scope || 'default')
    .replace(/[^\w.-]/g, '_')
    .slice(0, 64);
  return /^\.{1,2}$/.test(segment) ? 'default' : segment;
}

const getFolder = (scope: unknown) => `tolva-outbox-blobs/${safeAccountSegment(scope)}`;

/**
 * Stores attachments on the phone until their message can be sent. The paths contain only
 * generated names, because a name from a user or another app is not safe.
 */
export function createFilesAdapter(files: NativePlatform['files']) {
  return {
    maxSingleFileBytes: MAX_SINGLE_FILE_BYTES,

    async stagePrivateAttachment(file: StagedAttachment): Promise<StagedAttachmentMeta> {
      const { accountScope, fileName, mimeType, base64Data, sizeBytes } = file;
      // NaN would pass a plain comparison with the maximum, so the size must first be finite and
      // above zero.
      const isAllowed = Number.isFinite(sizeBytes) && sizeBytes > 0;
      if (!isAllowed || sizeBytes > MAX_SINGLE_FILE_BYTES) {
        throw new Error('ERR_ATTACHMENT_SIZE_LIMIT');
      }
      const meta: StagedAttachmentMeta = {
        opaqueRef: `att_${newUuid().replaceAll('-', '')}`,
        accountScope: safeAccountSegment(accountScope),
        fileName: String(fileName || 'attachment.bin').slice(0, 180),
        mimeType: String(mimeType || 'application/octet-stream').slice(0, 120),
        sizeBytes,
        createdAt: Date.now(),
      };
      const folder = getFolder(accountScope);
      // An error is ignored, because it usually means that the folder already exists.
      await files.makeFolder(folder).catch(() => {});
      const path = `${folder}/${meta.opaqueRef}`;
      // The data goes first because listing looks for metadata. If this write fails, no entry
      // appears for it.
      await files.writeBase64(`${path}.bin`, base64Data);
      await files.writeText(`${path}.meta.json`, JSON.stringify(meta));
      return meta;
    },

    async readPrivateAttachmentBase64(scope: unknown, opaqueRef: string): Promise<string | null> {
      // The reference becomes part of a path, so one with a slash or a dot is turned away.
      if (!/^att_\w+$/.test(opaqueRef)) return null;
      return files.readBase64(`${getFolder(scope)}/${opaqueRef}.bin`).catch(() => null);
    },

    async listScopedAttachments(scope: unknown): Promise<StagedAttachmentMeta[]> {
      const folder = getFolder(scope);
      try {
        const names = (await files.list(folder)).filter((name) => name.endsWith('.meta.json'));
        const texts = await Promise.all(names.map((name) => files.readText(`${folder}/${name}`)));
        const attachments: StagedAttachmentMeta[] = texts.map((text) => JSON.parse(text));
        // Oldest first, whatever order the folder listing has.
        return attachments.sort((a, b) => a.createdAt - b.createdAt);
      } catch {
        return [];
      }
    },
  };
}
