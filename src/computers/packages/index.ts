/** Bundles all package screens into one chunk. */
export { HandoverBar } from './HandoverBar';
export { ComputerPanel } from './manage/ComputerPanel';
export { PackageView } from './PackageView';
