/*
 * Speaks with a command-line program that is installed on the computer. The `programs` table tells
 * how to call each candidate and how to read its voice list, and the search through PATH is
 * repeated for every request. Without a program the voice list is empty, whereas speaking throws.
 * The sound passes through a WAV file in a temporary folder made for that one request.
 */
import { execFile } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import { ApiError } from '../../../base/http/apiError';
import type { VoiceService } from './voiceService';

interface Program {
  name: string;
  /** Arguments with which the program reads the text from its input and writes a WAV file. */
  speak: (file: string, voice: string) => string[];
  listVoices: string[];
  /** Matches a line of the voice list. The groups are the ID and, if it differs, the name. */
  voicePattern: RegExp;
}

const espeak = {
  // Option and voice form a single argument, so a voice that begins with a dash is not read as
  // another option.
  speak: (file: string, voice: string) => ['--stdin', '-w', file, ...(voice ? [`-v${voice}`] : [])],
  listVoices: ['--voices'],
  // Columns: Pty, Language, Age/Gender, VoiceName.
  voicePattern: /^\s*\d+\s+(\S+)\s+\S+\s+(\S+)/,
};

/**
 * The order is the preference: `espeak` is used only if neither of the others is found.
 */
const programs: Program[] = [
  {
    name: 'say',
    speak: (file, voice) => [
      ...(voice ? [`--voice=${voice}`] : []),
      `--output-file=${file}`,
      '--data-format=LEI16@22050',
      '--input-file=-',
    ],
    listVoices: ['--voice=?'],
    // Columns: name, language, and a sample sentence after "#".
    voicePattern: /^(.+?)\s+[a-z]{2,3}[_-]\w+\s+#/,
  },
  { name: 'espeak-ng', ...espeak },
  { name: 'espeak', ...espeak },
];

const isExecutable = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

function findProgram(): Program | undefined {
  // Empty entries are dropped, because joining one with a name would search the current folder.
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  return programs.find(({ name }) => folders.some((folder) => isExecutable(join(folder, name))));
}

function requireProgram(): Program {
  const program = findProgram();
  if (program) return program;
  throw new ApiError(400, 'no_system_voice', 'This computer has no program for speech.');
}

export const canComputerSpeak = (): boolean => findProgram() !== undefined;

const execute = promisify(execFile);
const SPEAK_TIMEOUT_MS = 60_000;

/** The text-to-speech program of the operating system. */
export const system: VoiceService = {
  async listVoices() {
    const program = findProgram();
    if (!program) return [];
    const { stdout } = await execute(program.name, program.listVoices, { timeout: 10_000 });
    return stdout.split('\n').flatMap((line) => {
      // The line ` 5  en-gb  M  English_(GB)` gives the ID `en-gb` and the name `English (GB)`.
      // The pattern of `say` has one group, so the ID is also the name. Lines that do not match,
      // such as a heading, are skipped.
      const [, id, name = id] = program.voicePattern.exec(line) ?? [];
      return id && name ? [{ id, name: name.replaceAll('_', ' ') }] : [];
    });
  },
  async speak(_, { text, voice }) {
    const program = requireProgram();
    const folder = await mkdtemp(join(tmpdir(), 'tolva-voice-'));
    const file = join(folder, 'speech.wav');
    try {
      const speaking = execute(program.name, program.speak(file, voice), {
        timeout: SPEAK_TIMEOUT_MS,
      });
      // The input must be closed before the wait, or a program that reads to its end would run
      // until the timeout.
      speaking.child.stdin?.end(text);
      await speaking;
      return { content: await readFile(file), mime: 'audio/wav' };
    } catch {
      // A failed exit, a timeout and a missing sound file all end in this error.
      throw new ApiError(400, 'system_voice_failed', 'This voice could not speak. Choose another.');
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  },
};
