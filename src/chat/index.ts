export { ChatScreen } from './ChatScreen';
export { SplitStage } from './split/SplitStage';
