/*
 * Keeps the records shared with the user, with a revision for each title that tells a fresh rename
 * from an older answer. Loads, renames and notices all go through upsertRecords, which merges the
 * title and keeps the other fields held. A rename or removal is sent to the service first, then
 * applied here and announced by a notice. A change of owner empties the store.
 */
import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import type { SharedRecord } from '@shared/service/records'
import { createLatest } from '@shared/util/latest'
import { sharedRecordApi } from '../api/sharedRecordApi'
import { acceptGone } from './acceptGone'
import { appendUniqueIds, removeIds } from './idLists'
import { useRecordOwner } from './owner'
import { mergeTitleRevision, type RecordTitleState, sharedLocator, titleStateOf } from './titles'
import { sharedDeletedNotice, sharedTitleNotice } from './windowNotices'

interface UpsertOptions {
  /** The revisions that were held when the records were asked for. */
  requestRevisionMap?: ReadonlyMap<number, number>
  /** The revision of a title that is known to be the newest. */
  committedRevision?: number
}

/** The first page of the records that presenters have shared with the user. */
export const useSharedRecordStore = defineStore('sharedRecord', () => {
  // Only replacing a record is noticed, not a change inside it, so updates put a new object into
  // the map.
  const recordMap = shallowReactive(new Map<number, SharedRecord>())
  // Gives the order and the choice of what is listed; the map may hold more records than this.
  const recordIds = shallowRef<number[]>([])
  const records = computed(() => recordIds.value.flatMap((grantId) => recordMap.get(grantId) ?? []))
  const loading = ref(false)
  // Starts at 0 for a record without an entry and rises by one with each committed title.
  const revisions = reactive(new Map<number, number>())
  const loads = createLatest()
  const owner = useRecordOwner()

  const revisionOf = (grantId: number): number => revisions.get(grantId) ?? 0
  const getRecordByGrantId = (grantId: number): SharedRecord | null => recordMap.get(grantId) ?? null

  function getTitleState(grantId: number): RecordTitleState | null {
    const held = recordMap.get(grantId)
    return held ? titleStateOf(sharedLocator(grantId), held, revisionOf(grantId)) : null
  }

  function upsertRecords(incoming: readonly SharedRecord[], options: UpsertOptions = {}): void {
    const { requestRevisionMap, committedRevision = 0 } = options
    for (const record of incoming) {
      const { grantId } = record
      const held = recordMap.get(grantId)
      // Puts the held title against the incoming one, along with the revision known when the
      // request went out. A record without a start time, as from a title notice, takes the held
      // one.
      const { name, useCustomName, startTime, revision } = mergeTitleRevision(
        getTitleState(grantId),
        titleStateOf(
          sharedLocator(grantId),
          { ...record, startTime: record.startTime ?? held?.startTime },
          committedRevision,
        ),
        requestRevisionMap?.get(grantId) ?? committedRevision,
      )
      revisions.set(grantId, revision)
      // The held record comes first, so fields missing from the incoming one survive; the merged
      // title comes last and overrides both.
      recordMap.set(grantId, { ...held, ...record, name, useCustomName, startTime })
    }
    const grantIds = incoming.map(({ grantId }) => grantId)
    recordIds.value = appendUniqueIds(recordIds.value, grantIds)
  }

  // One above the held revision: a title held at 2 is committed as 3, and a page that was asked
  // for at 2 can be told to be older.
  const commitTitle = (record: SharedRecord): void =>
    upsertRecords([record], { committedRevision: revisionOf(record.grantId) + 1 })

  // Unlike the loads of the user's own records, this one rejects on failure, so callers have to
  // catch.
  async function loadFirstPage(): Promise<SharedRecord[]> {
    const isCurrent = loads.begin()
    // A copy, taken before the request: a rename during the wait raises the live revision but not
    // this one, and that difference shows the page to be older.
    const requestRevisionMap = new Map(revisions)
    loading.value = true
    try {
      const page = await sharedRecordApi.getSharedRecords()
      if (isCurrent()) {
        upsertRecords(page.records, { requestRevisionMap })
        // Replaces the order that upsertRecords has just appended to. Records missing from the
        // page leave the list but stay in the map.
        recordIds.value = page.records.map(({ grantId }) => grantId)
      }
      return records.value
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  async function renameRecord(grantId: number, name: string): Promise<SharedRecord | null> {
    const title = { name: name.trim(), useCustomName: true }
    // Compared again after the answer, so that a rename begun under one account is not written
    // into the list of the next.
    const ownerKey = owner.recordOwnerKey()
    const answer = await sharedRecordApi.renameSharedRecord(grantId, title)
    // The title that was sent wins over whatever the answer says.
    if (owner.recordOwnerKey() === ownerKey) commitTitle({ ...answer, ...title, grantId })
    sharedTitleNotice.send({ grantId, ...title, sentAt: Date.now() })
    return getRecordByGrantId(grantId)
  }

  function forget(grantId: number): void {
    recordMap.delete(grantId)
    revisions.delete(grantId)
    recordIds.value = removeIds(recordIds.value, [grantId])
  }

  async function removeRecord(grantId: number): Promise<void> {
    // An error that acceptGone passes on ends the removal here: the record stays and no notice
    // goes out.
    await sharedRecordApi.deleteSharedRecord(grantId).catch(acceptGone)
    forget(grantId)
    sharedDeletedNotice.send({ grantId, sentAt: Date.now() })
  }

  function resetAll(): void {
    loads.cancel()
    recordMap.clear()
    revisions.clear()
    recordIds.value = []
    // A cancelled load no longer clears this flag itself.
    loading.value = false
  }

  owner.onChange(resetAll)
  // Calls forget and not removeRecord, so a notice leads to no second request and no further
  // notice.
  sharedDeletedNotice.listen(({ grantId }) => forget(grantId))
  sharedTitleNotice.listen(({ grantId, name, useCustomName }) => {
    // A record that is not held is skipped here, or the list would gain an entry with nothing but
    // a title. The load that follows can still bring it in whole.
    if (recordMap.has(grantId)) commitTitle({ grantId, name, useCustomName })
    loadFirstPage().catch((error: unknown) => console.error('[SharedRecord] the list was not loaded:', error))
  })

  return {
    records,
    loading,
    getRecordByGrantId,
    getTitleState,
    upsertRecords,
    loadFirstPage,
    renameRecord,
    removeRecord,
    resetAll,
  }
})
