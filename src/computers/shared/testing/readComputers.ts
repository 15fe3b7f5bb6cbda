import { type ComputerRecord, parseComputerList } from '../computerRecord';

/** Computers in the cloud with these fields, as the client reads them from a response. */
export const readComputers = (...entries: object[]): ComputerRecord[] =>
  parseComputerList(
    entries.map((entry, index) => ({ computerId: `c${index}`, type: 'cloud_computer', ...entry })),
  ).computers;

export const readComputer = (entry: object) => readComputers(entry)[0] as ComputerRecord;
