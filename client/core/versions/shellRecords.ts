/** What the client remembers of shell updates from one start to the next. */
import * as v from 'valibot'
import { removeLocalText, writeLocalMark } from '../platform/localText'
import { readStored } from '../platform/readStored'
import { isBlockingReason } from './shellFailures'

const BLOCK_PREFIX = 'rovuze_shell_update_block:v1:'
const DOWNLOADED_PREFIX = 'rovuze_shell_update_downloaded:v1:'

const DAY_MS = 24 * 60 * 60 * 1000
const SINGLE_FAILURE_BLOCKS_MS = 7 * DAY_MS
const DOWNLOAD_REMEMBERED_MS = 30 * DAY_MS

const blockRecord = v.object({
  reason: v.pipe(
    v.string(),
    v.check((reason) => isBlockingReason(reason)),
  ),
  failures: v.pipe(v.number(), v.minValue(1), v.transform(Math.floor)),
  lastFailedAt: v.number(),
})
export type ShellUpdateBlockRecord = v.InferOutput<typeof blockRecord>

const downloadedMarker = v.object({
  fromShellVersionCode: v.pipe(v.number(), v.integer(), v.minValue(1)),
  /** 0 when unknown. */
  targetVersionCode: v.pipe(v.number(), v.integer()),
  at: v.number(),
})
export type ShellUpdateDownloadedMarker = v.InferOutput<typeof downloadedMarker>

const isPositiveInteger = (value: unknown): value is number => Number.isInteger(value) && Number(value) > 0

/** Where nothing can be written, every start begins anew. */
const writeRecord = (key: string, record: object): boolean => writeLocalMark(key, JSON.stringify(record))

/** Packages that failed on the running shell version and would fail again. */
export const shellUpdateBlocks = {
  read(platform: string, shellVersionCode: number | null): ShellUpdateBlockRecord | null {
    return readStored(`${BLOCK_PREFIX}${platform}:${shellVersionCode}`, blockRecord)
  },

  /** Counts a failure, if it is one that will come again. */
  add(platform: string, shellVersionCode: number | null, reason: string, now = Date.now()): void {
    if (!isPositiveInteger(shellVersionCode) || !isBlockingReason(reason)) return
    const failures = (shellUpdateBlocks.read(platform, shellVersionCode)?.failures ?? 0) + 1
    writeRecord(`${BLOCK_PREFIX}${platform}:${shellVersionCode}`, { reason, failures, lastFailedAt: now })
  },

  /** A second failure blocks for as long as the shell version runs, a single one for some days. */
  isBlocking: (record: ShellUpdateBlockRecord, now = Date.now()): boolean =>
    record.failures >= 2 || now - record.lastFailedAt < SINGLE_FAILURE_BLOCKS_MS,
}

/** The download whose installation a later start wants to see. */
export const downloadedShellUpdate = {
  read(platform: string, now = Date.now()): ShellUpdateDownloadedMarker | null {
    const marker = readStored(DOWNLOADED_PREFIX + platform, downloadedMarker)
    return marker && now - marker.at <= DOWNLOAD_REMEMBERED_MS ? marker : null
  },

  /** Keeps the time of the first download from the same shell version. */
  write(
    platform: string,
    fromShellVersionCode: number | null,
    targetVersionCode: number,
    now = Date.now(),
  ): void {
    if (!isPositiveInteger(fromShellVersionCode)) return
    if (downloadedShellUpdate.read(platform, now)?.fromShellVersionCode === fromShellVersionCode) return
    writeRecord(DOWNLOADED_PREFIX + platform, {
      fromShellVersionCode,
      targetVersionCode: Number.isInteger(targetVersionCode) ? targetVersionCode : 0,
      at: now,
    })
  },

  clear: (platform: string): void => removeLocalText(DOWNLOADED_PREFIX + platform),

  daysSince: (marker: ShellUpdateDownloadedMarker, now = Date.now()): number =>
    Math.max(0, Math.floor((now - marker.at) / DAY_MS)),
}
