/**
 * The storage keys on this device, by owner. A name here may be only the start of a key.
 * `device`: kept for everyone who uses the device. `person`: data that exists only on this
 * device. It is hidden while another user is signed in, and restored when its owner returns.
 * `session`: deleted at sign-out.
 */
const keysByOwner = {
  device: [
    'tolva.ui.lang',
    'tolva-2a-ui-theme',
    'tolva-r18-ui',
    'tolva-mobile-v4',
    'tolva-2b-',
    'tolva.surfaceOverride.v1',
    'tolva-577-side-panel-closed',
    'tolva-676-bot-archive-open',
    'tolva.split70.open',
    'tolva.split70.ratio',
    'tolva.canvas.width.seq77',
    'tolva.r20a.scope',
    'tolva.r20a.ribbon',
    'tolva_tool_activity_mode',
    'tolva.general.',
    'tolva.dictation.language.v1',
    'tolva.call.mode.v1',
    'tolva-468-computer-setup-v1',
    'tolva-473-',
    'tolva-566-',
    'tolva-574-passkey-offer',
    'tolva-last-notice',
    'tolva-last-way-in',
    'tolva.newest-write',
    'tolva.person',
    'tolva.aside.',
    'tolva.mobile.',
    // These keys contain the id of their user, so other users never read them.
    'tolva.draft.v1.',
    // These keys are set before sign-in and belong to the next user who signs in.
    'tolva_pending_',
    'tolva_ref_creator_id',
    'tolva_r19_after_login',
    'tolva_demo_claim_',
    'tolva.tma73.launch.v1',
    'tolva.tma73.linkcode.v1',
  ],
  person: [
    'tolva-under-way-v1',
    'tolva-follow-ups-v1',
    'tolva.split70.',
    'tolva.message-edit.',
    'tolva.card-draft.',
    'tolva-memory-drafts',
    'tolva-form-drafts',
    'tolva.r20a.draft.',
    'tolva.r20a.send.',
    'tolva.bookmarks69.v1',
    'tolva.stopped-answers',
    'tolva.seq65.reasoning',
    'tolva-open-thread',
    'tolva.canvas.library.seq78.',
    'tolva.canvas.shares.seq78.',
    'tolva.canvas.state.seq78.',
    'tolva.canvas.apps',
    'tolva.canvas.app-keys',
    'tolva.canvas.heal.seq77',
    'tolva.canvas.pin.seq77',
    'tolva.tma73.canvas.v1',
    'tolva-590-folders-collapsed',
    'tolva-r18-pinned-bots',
    'tolva-2a-ui-pinned-bots',
    'tolva-2a-bot-appearances-v1',
    'tolva-r18-mascot',
    'tolva-r18-bot-notify',
    'tolva.seq94.notify.v1',
    'tolva-seq60-incidents-seen',
    'tolva-460-',
    'tolva_iux_shared_bots_v1',
    'tolva_r19_rented_bots',
    'tolva_creator_loop_dismissed',
    'tolva_seq73_sponsor_name',
    'tolva.migration.',
    'tolva.starterCards93.',
  ],
  session: [
    'tolva-session-hint-v83',
    'tolva-offline-context-v1',
    'tolva.draft-account.v1',
    // Written by earlier versions.
    'tolva.canvas.entries',
    'tolva.r20a.person',
    'tolva.r20a.open',
    'tolva-awaited-code',
    'tolva.oauth.pending.seq64',
    'tolva.voice.prefill',
  ],
};

type KeyOwner = keyof typeof keysByOwner;

/** Returns null for an unknown key. */
export function getKeyOwner(key: string): KeyOwner | null {
  const owners = Object.keys(keysByOwner) as KeyOwner[];
  return (
    owners.find((owner) => keysByOwner[owner].some((prefix) => key.startsWith(prefix))) ?? null
  );
}
