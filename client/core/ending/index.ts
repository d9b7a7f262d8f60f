/** What all meetings share when they end. */
export { endsWithSignOut, followSignOuts } from './onSignOut'
export { type MeetingOrigin, useTextWithoutRecordStore } from './textWithoutRecord'
export { createUnsentEnds, onEndsKeptElsewhere, type UnsentEnd, unsentEnd } from './unsentEnds'
