/** What the storage page's refresh costs the interface thread, the unpacking of the shell's answer included. */
import { effectScope } from 'vue'
import type { RecordingListRow } from '@shared/desktop/recordings'
import type { recordingStorageBridge } from '@/features/records'
import { libraryInfo, recordingRow } from '../testing/rows'
import { useStorageLibrary } from '../useStorageLibrary'

const RECORDINGS = 2000
const ROUNDS = 41

/**
 * With 41 rounds the index is 20, the exact middle, so a few slow rounds don't move the result.
 */
const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!

/** Packing is the shell's work. A message is unpacked when its data is first read. */
function send(rows: RecordingListRow[]): Promise<MessageEvent<RecordingListRow[]>> {
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port2.addEventListener('message', resolve)
    // A port with a listener added by `addEventListener` delivers nothing until it is started.
    port2.start()
    port1.postMessage(rows)
  })
}

/**
 * `rival` is the bare reading of the message and `ours` a whole refresh that includes it, so the
 * difference is what the page adds.
 */
export async function runRefreshBench(): Promise<{ ours: number; rival: number }> {
  const rows = Array.from({ length: RECORDINGS }, () => recordingRow(crypto.randomUUID()))
  let message = await send(rows)
  // `list` looks up `message` at each call and so reads whichever one `timed` sent last.
  const bridge = { info: async () => libraryInfo(RECORDINGS), list: async () => message.data }
  const recordings = {
    scope: { userId: 1, region: 'global' },
    libraryRevision: 0,
    currentId: null,
    stop() {},
  }
  const page = effectScope()
  const library = page.run(() =>
    useStorageLibrary(recordings, () => bridge as unknown as ReturnType<typeof recordingStorageBridge>),
  )!

  async function timed(work: () => Promise<unknown>): Promise<number> {
    // Each run gets a fresh message, since one that was read before is already unpacked. It
    // arrives before the clock starts, which keeps packing and delivery out of the time.
    message = await send(rows)
    const start = performance.now()
    await work()
    return performance.now() - start
  }

  const times = { ours: [] as number[], rival: [] as number[] }
  for (let round = 0; round < ROUNDS; round++) {
    times.ours.push(await timed(library.refresh))
    times.rival.push(await timed(bridge.list))
  }
  // Guards against timing a refresh that never took in the whole list.
  if (library.clearable.value?.entries.length !== RECORDINGS) throw new Error('Recordings are missing')
  page.stop()
  return { ours: median(times.ours), rival: median(times.rival) }
}
