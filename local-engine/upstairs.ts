import { sayScope, sayYes } from './bot/asking/allowedActions';
import { receive } from './bot/turn/conversation';
import type { Purse } from './bot/turn/purse';
import { seedWorkspace } from './homes/seed/seed';
import { answerRoom } from './rooms/borrowBot';
import { heardBy, tellOfRoom } from './rooms/hearing';
import { HostPurse } from './rooms/hostPurse';
import { describeShared } from './sharing/describe';
import { browserRight } from './sharing/loan';

/** What lower floors of the engine ask of those above them. It is handed in when the engine opens. */
export const upstairs = {
  answerRoom,
  browserRight,
  describeShared,
  heardBy,
  openHostPurse: (...of: ConstructorParameters<typeof HostPurse>): Purse => new HostPurse(...of),
  receive,
  sayScope,
  sayYes,
  seedWorkspace,
  tellOfRoom,
};

export type Upstairs = typeof upstairs;
