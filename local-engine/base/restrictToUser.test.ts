/*
 * Checks which changes of rights `restrictToUser` asks for, with a fake runner in place of the
 * Windows programs, so that no real folder is touched and the tests run on any system.
 */
import { expect, test, vi } from 'vitest';
import { restrictToUser } from './restrictToUser';

const inherited = '. BUILTIN\\Users:(I)(OI)(CI)(RX)\n  PC\\ann:(I)(OI)(CI)(F)\n';
const user = '"pc\\ann","S-1-5-21-1004336348-1177238915-682003330-1001"\r\n';

/** Returns the arguments of all calls that change the rights of a folder. */
function changesFor(rights: string, whoami = user): string[] {
  const changes: string[] = [];
  restrictToUser('C:\\tolva\\data', (program, args) => {
    if (program === 'whoami') return whoami;
    // The call that only reads the rights has `.` as its single argument; a longer one changes
    // them.
    if (args.length > 1) changes.push(args.join(' '));
    return rights;
  });
  return changes;
}

test('only the user and the system may open the data folder on Windows', () => {
  expect(changesFor(inherited)).toEqual([
    '. /inheritance:r /grant:r *S-1-5-21-1004336348-1177238915-682003330-1001:(OI)(CI)F *S-1-5-18:(OI)(CI)F *S-1-5-32-544:(OI)(CI)F',
  ]);
  // Without the mark `(I)` nothing is inherited, so the rights are left alone.
  expect(changesFor('. PC\\ann:(OI)(CI)(F)\n')).toEqual([]);
});

test('Tolva starts without these rights, and names the folder that others may read', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Empty output of `whoami` holds no id, so an error is thrown before any change and ends as the
  // warning.
  expect(changesFor(inherited, '')).toEqual([]);
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('C:\\tolva\\data'));
});
