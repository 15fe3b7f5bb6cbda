export { createAttachments } from './createAttachments';
export { createSending } from './createSending';
export { createOutbox } from './outbox/createOutbox';
