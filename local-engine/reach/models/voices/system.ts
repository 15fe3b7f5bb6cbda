/*
 * Speaks with a command line program of this computer: say, espeak-ng or espeak. Each is described
 * by its arguments and by a pattern for its list of voices, so listing and speaking run the same
 * code for all. The program is looked up anew on each call, and speech passes through a WAV file
 * in a temporary folder.
 */
import { execFile } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import { Refusal } from '../../../base/http/refusal';
import type { VoiceService } from './service';

interface Program {
  name: string;
  /** Reads the text from its input and writes a WAV file. */
  speak: (file: string, voice: string) => string[];
  listVoices: string[];
  /** The voice that a line of the list tells: its id, then its name where that is another. */
  voiceIn: RegExp;
}

const espeak = {
  // The voice is joined to its flag as one argument; an empty one leaves the flag out.
  speak: (file: string, voice: string) => ['--stdin', '-w', file, ...(voice ? [`-v${voice}`] : [])],
  listVoices: ['--voices'],
  // Pty Language Age/Gender VoiceName …
  voiceIn: /^\s*\d+\s+(\S+)\s+\S+\s+(\S+)/,
};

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
    // Name, language, then a sentence behind a "#".
    voiceIn: /^(.+?)\s+[a-z]{2,3}[_-]\w+\s+#/,
  },
  { name: 'espeak-ng', ...espeak },
  { name: 'espeak', ...espeak },
];

const isThere = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

function findProgram(): Program | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  // The order of the programs decides, not that of the folders: espeak-ng wins over an espeak that
  // stands earlier in PATH.
  return programs.find(({ name }) => folders.some((folder) => isThere(join(folder, name))));
}

function needProgram(): Program {
  const program = findProgram();
  if (program) return program;
  throw new Refusal(400, 'no_system_voice', 'This computer has no program that speaks.');
}

export const canComputerSpeak = (): boolean => findProgram() !== undefined;

const run = promisify(execFile);
const SPEAK_WITHIN = 60_000;

/** What the operating system of this computer speaks with. */
export const system: VoiceService = {
  async listVoices() {
    const program = findProgram();
    if (!program) return [];
    const { stdout } = await run(program.name, program.listVoices, { timeout: 10_000 });
    return stdout.split('\n').flatMap((line) => {
      // From "5 de --/M German_Germany" come the id "de" and the name "German Germany". A pattern
      // with one group gives id and name alike, and a line that does not match, such as a heading,
      // is skipped.
      const [, id, name = id] = program.voiceIn.exec(line) ?? [];
      return id && name ? [{ id, name: name.replaceAll('_', ' ') }] : [];
    });
  },
  async speak(_, { text, voice }) {
    const program = needProgram();
    const folder = await mkdtemp(join(tmpdir(), 'tolva-voice-'));
    const file = join(folder, 'speech.wav');
    try {
      const speaking = run(program.name, program.speak(file, voice), { timeout: SPEAK_WITHIN });
      // Ending the input tells the program that the text is complete; otherwise it would wait for
      // more until the timeout.
      speaking.child.stdin?.end(text);
      await speaking;
      // The file must be read before the return completes, since the folder is removed right
      // after.
      return { content: await readFile(file), mime: 'audio/wav' };
    } catch {
      throw new Refusal(400, 'system_voice_failed', 'This voice could not speak. Choose another.');
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  },
};
