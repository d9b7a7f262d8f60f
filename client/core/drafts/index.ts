/**
 * What people typed and have not saved yet. It outlives whatever closes their screen: a session that expires,
 * another workspace, a tab that is closed or crashes. Each editor does the same four things:
 *
 *     const draft = openDraft(`record:${id}`)          // as it opens, after loading what the service has now
 *     if (draft.earlier) …                             // offers it, or lays it over the loaded fields
 *     watch(changes, draft.keep, { flush: 'sync' })    // with every change, all that is unsaved
 *     draft.clear()                                    // saved, cancelled or discarded
 *
 * Each change says what it was made `from`. If the service has that text no longer, somebody was faster: show
 * both, and let the person choose. A draft belongs to one account in one region, and goes after thirty days.
 */
export { type Change, type Changes, type Draft, forgetDrafts, openDraft, removeOldDrafts } from './draft'
export { hasUnstoredDrafts } from './storage'
