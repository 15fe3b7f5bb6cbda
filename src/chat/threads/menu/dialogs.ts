export { MarkdownExportModal } from '../export/MarkdownExportModal';
export { FindDialog } from './FindDialog';
export { InspectorDialog } from './InspectorDialog';
export { RenameDialog } from './RenameDialog';
