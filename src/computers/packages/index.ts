/** One load for all that is about ready-made setups. */
export { HandoverBar } from './HandoverBar';
export { ComputerPanel } from './manage/ComputerPanel';
export { PackageView } from './PackageView';
