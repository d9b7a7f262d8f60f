/** Why somebody heard nothing: a trail of the playback, kept against the test environment only. */
import { array, looseObject, number } from 'valibot'
import { CALLROOM_PREFIX } from '@shared/service/call'
import { CALL_GUEST_SOCKET_PATH } from '@shared/service/callSocket'
import type { Fields } from '@shared/util/record'
import { parseUrl } from '@shared/util/url'
import { phoneAudioPort } from '@/audio'
import { readStored, writeLocalMark } from '@/core/platform'
import { SERVICE_ENDPOINTS } from '@/core/region'

const STORAGE_KEY = 'rovuze.callPlaybackDiagnostics'
const KEPT_RECORDS = 64
const KEPT_MS = 24 * 60 * 60 * 1000
/**
 * How long a record may wait. The first audio is written down soonest, and once audio flows
 * records get rarer.
 */
const FLUSH_MS = { beforeAudio: 500, firstAudio: 100, withAudio: 2000 }
const ROOM_HASH_BYTES = 8
/**
 * Errors with another name are kept as `other`, so no arbitrary text gets into a record.
 */
const KNOWN_ERRORS: readonly unknown[] = [
  'NotAllowedError',
  'NotSupportedError',
  'AbortError',
  'InvalidStateError',
  'EncodingError',
  'InvalidCharacterError',
  'TypeError',
  'RangeError',
]

/** The playback as it stands; while `pending` is true it is looked at again and again. */
export type PlaybackSnapshot = Fields & { pending: boolean }

/**
 * The host includes a port but no scheme, so a socket address can match an endpoint given with
 * another scheme.
 */
const isTestHost = ({ host }: URL): boolean =>
  Object.values(SERVICE_ENDPOINTS.test).some(({ api }) => parseUrl(api)?.host === host)

/** The code is all that a stranger needs to join, so records carry its hash. */
async function hashRoom(url: URL): Promise<string> {
  // An address without a code, or with nothing after the prefix, gives `unknown`.
  const code = url.searchParams.get('callroom')?.slice(CALLROOM_PREFIX.length)
  if (!code) return 'unknown'
  try {
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(code))
    // The first 8 of the 32 bytes are enough to tell rooms apart, and become 16 hex digits.
    const bytes = new Uint8Array(digest, 0, ROOM_HASH_BYTES)
    return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  } catch {
    // Only secure pages can hash.
    return 'unknown'
  }
}

/**
 * Adds a record to those of the last 24 hours. The new one is last, so the cut to 64 drops the
 * oldest. Nothing is awaited between reading and writing, so two records of this page can't
 * overwrite each other.
 */
function keep(record: Fields & { at: number }): void {
  const earlier = readStored(STORAGE_KEY, array(looseObject({ at: number() }))) ?? []
  const recent = earlier.filter(({ at }) => record.at - at < KEPT_MS)
  writeLocalMark(STORAGE_KEY, JSON.stringify([...recent, record].slice(-KEPT_RECORDS)))
  console.info('[CallPlayback]', record)
  phoneAudioPort
    .getMobileAudioSession()
    ?.recordCallPlayback(record)
    .catch((error: unknown) => console.debug('[CallPlayback] The shell kept no record:', error))
}

/** The trail of one socket. */
function openTrail(url: URL, snapshot: () => PlaybackSnapshot) {
  // Hashed once per socket. Records wait for it, but the call doesn't.
  const roomHash = hashRoom(url)
  // Changed in place by the methods below, and copied into each record.
  const facts = {
    subtitles: 0,
    packets: 0,
    finals: 0,
    skipped: 0,
    scheduled: 0,
    elementPlaying: 0,
    ended: 0,
    errors: 0,
    connectedAt: Date.now(),
    guest: url.pathname.endsWith(CALL_GUEST_SOCKET_PATH),
    closed: false,
    stage: '',
    firstError: '',
    lastError: '',
    mediaError: 0,
    peak: 0,
    maxPeak: 0,
  }
  let timer: ReturnType<typeof setTimeout> | undefined

  // Replaces a flush that is already due, so there is one timer at most.
  function flushIn(delayMs: number): void {
    clearTimeout(timer)
    timer = setTimeout(flush, delayMs)
  }

  function flush(): void {
    clearTimeout(timer)
    // Otherwise `isFlushDue` would stay true, and `mark` would not plan another record.
    timer = undefined
    // Copied before the hash is awaited, so the record shows this moment. Where names collide, the
    // facts win over the snapshot.
    const record = { ...snapshot(), ...facts, at: Date.now() }
    void roomHash.then((hash) => keep({ ...record, roomHash: hash }))
    // Looks again every two seconds while playback is pending. After that it rests until the next
    // `mark`.
    if (record.pending && !facts.closed) flushIn(FLUSH_MS.withAudio)
  }

  return { facts, flush, flushIn, isFlushDue: (): boolean => timer !== undefined }
}

type Trail = ReturnType<typeof openTrail>
type Counter = 'subtitles' | 'scheduled' | 'elementPlaying' | 'ended' | 'errors'

/**
 * Follows one socket at a time. For a host outside the test environment `trail` stays null, and
 * the methods then do nothing.
 */
export function createCallPlaybackDiagnostics() {
  let trail: Trail | null = null

  function mark(stage: string): void {
    if (!trail) return
    trail.facts.stage = stage
    // A flush that is due is not put off, so a burst of events ends in one record with the latest
    // stage.
    if (!trail.isFlushDue())
      trail.flushIn(trail.facts.packets > 0 ? FLUSH_MS.withAudio : FLUSH_MS.beforeAudio)
  }

  function count(counter: Counter, stage: string): void {
    if (trail) trail.facts[counter] += 1
    mark(stage)
  }

  return {
    mark,
    open(address: string, snapshot: () => PlaybackSnapshot): void {
      const url = parseUrl(address)
      trail = url && isTestHost(url) ? openTrail(url, snapshot) : null
      mark('connect')
    },
    close(): void {
      if (!trail) return
      // Set before the flush, so that the last record says so and no further one is planned.
      trail.facts.closed = true
      trail.flush()
      trail = null
    },
    subtitle: () => count('subtitles', 'subtitle'),
    scheduled: () => count('scheduled', 'schedule'),
    playing: () => count('elementPlaying', 'playing'),
    ended: () => count('ended', 'ended'),
    receive(hasAudio: boolean, isFinal: boolean, isSoundEnabled: boolean): void {
      if (!trail) return
      const { facts } = trail
      // Counts packets with audio only. The first one brings the flush forward to 100 ms, and
      // `mark` below leaves that as it is.
      if (hasAudio && facts.packets++ === 0) trail.flushIn(FLUSH_MS.firstAudio)
      if (hasAudio && !isSoundEnabled) facts.skipped += 1
      if (isFinal) facts.finals += 1
      mark(isSoundEnabled ? 'receive' : 'disabled')
    },
    observeBuffer(buffer: AudioBuffer): void {
      if (!trail) return
      const { facts } = trail
      // The loudest sample of the first channel, whatever its sign: 0.2 and -0.7 give 0.7. A peak
      // of 0 means that there was only silence to play.
      facts.peak = buffer.getChannelData(0).reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0)
      facts.maxPeak = Math.max(facts.maxPeak, facts.peak)
    },
    failed(stage: string, error: unknown): void {
      if (!trail) return
      const { facts } = trail
      // `Object` turns null and undefined into an empty object, which can be taken apart without
      // throwing.
      const { name, code }: { name?: unknown; code?: unknown } = Object(error)
      facts.lastError = `${stage}/${KNOWN_ERRORS.includes(name) ? String(name) : 'other'}`
      facts.firstError ||= facts.lastError
      // A media element's error has a code and no name.
      if (name === undefined && typeof code === 'number') facts.mediaError = code
      count('errors', stage)
    },
  }
}

export type CallDiagnostics = ReturnType<typeof createCallPlaybackDiagnostics>
