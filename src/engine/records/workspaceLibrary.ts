/*
 * Builds the library listing of pages, apps, files from messages and files from folders. Pages,
 * apps and folder files are read entry by entry, while a message is first split into its
 * attachments and links, each of which then goes through the same item reader. The flag
 * isWorkspaceWide reaches that reader unchanged and adds the bot and the thread title to each
 * item.
 */
import { translate } from '../../i18n/translate';
import {
  asList,
  asRecord,
  collect,
  httpUrlOrNull,
  nonEmptyText,
  parseTimestamp,
  type RawRecord,
} from './coerce';
import { normalizeAttachments } from './message';
import { optionalId, optionalLabel, optionalNumber } from './workspaceFields';
import type { LibraryItem, LibraryListing } from './workspaceTypes';

function normalizeLibraryItem(
  entry: RawRecord,
  kind: LibraryItem['kind'],
  isWorkspaceWide: boolean,
): LibraryItem | null {
  const path = nonEmptyText(entry.path);
  const url = httpUrlOrNull(entry.url);
  // An item needs a path or a web address to be opened. One of them is enough.
  if (path === null && url === null) return null;
  const botId = isWorkspaceWide ? nonEmptyText(entry.botId) : null;
  const messageId = nonEmptyText(entry.messageId);
  // The id joins the parts that exist: bot 'b1', message 'm1' and path 'docs/a.txt' give
  // 'b1:m1:docs/a.txt'. The bot is part of it just in the workspace-wide list, where two bots may
  // have the same path. Without a name or title, this item is called 'a.txt'; a path that ends in
  // a slash has an empty last part and gets the general name.
  const item: LibraryItem = {
    id: [botId, messageId, path, url].filter((part) => part !== null).join(':'),
    name:
      optionalLabel(entry.name) ??
      optionalLabel(entry.title) ??
      (path?.split('/').at(-1) || translate('Материал')),
    path: path ?? '',
    kind,
    mime: optionalId(entry.mime),
    threadId: optionalId(entry.threadId),
    messageId: messageId ?? undefined,
    bytes: optionalNumber(entry.bytes),
    modifiedAt: optionalNumber(entry.at),
    url: url ?? undefined,
  };
  // The workspace-wide list also parses times and accepts other field names for them. The list
  // above takes just a number in at.
  if (!isWorkspaceWide) return item;
  return {
    ...item,
    modifiedAt: parseTimestamp(entry.at ?? entry.modifiedAt ?? entry.createdAt) ?? undefined,
    botId: botId ?? undefined,
    botName: optionalLabel(entry.botName),
    threadTitle: optionalLabel(entry.threadTitle),
  };
}

/** Returns the files of a message: its attachments, and then the files that its text links to. */
function readMessageFiles(value: unknown): { entry: RawRecord; kind: LibraryItem['kind'] }[] {
  const entry = asRecord(value);
  // The attachment is spread last, so its own fields win, while the message supplies shared ones
  // such as messageId and threadId.
  const attachments = normalizeAttachments(entry.attachments).map((attachment) => ({
    entry: { ...entry, ...attachment },
    kind: attachment.kind,
  }));
  return [
    ...attachments,
    ...asList(entry.links).map((path) => ({ entry: { ...entry, path }, kind: 'file' as const })),
  ];
}

export function normalizeLibrary(response: unknown, isWorkspaceWide = false): LibraryListing {
  const body = asRecord(response);
  // Reads lists in which each entry is one item. Messages under files need the longer path below,
  // because one message can yield several items: two attachments and one link give up to three.
  const itemsOf = (list: unknown, kind: LibraryItem['kind']) =>
    collect(list, (entry) => normalizeLibraryItem(asRecord(entry), kind, isWorkspaceWide));
  return {
    pages: itemsOf(body.pages, 'page'),
    apps: itemsOf(body.apps, 'app'),
    files: asList(body.files)
      .flatMap(readMessageFiles)
      .flatMap(({ entry, kind }) => normalizeLibraryItem(entry, kind, isWorkspaceWide) ?? []),
    folderFiles: itemsOf(body.folderFiles, 'file'),
  };
}
