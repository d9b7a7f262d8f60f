/** A call: its sound in both directions, and what a guest's link has to fetch. */
import { buildClient, CLIENT_DIST, LOCAL_API_BASE } from '../clientBuild'
import { weighFirstScreen } from '../firstScreenScript'
import type { BenchPages } from './benchPage'
import { type Comparison, middleOf, SOUND_RUNS, startUplinkServer } from './clientFigures'
import type { Figure } from './figure'

/**
 * The two benches share one server and one set of options. The uplink runs SOUND_RUNS times and
 * gives its middle run; playback runs once and has no rival, so its aim is a fixed amount of 10
 * ms.
 */
async function measureCallSound(pages: BenchPages): Promise<Figure[]> {
  const server = await startUplinkServer()
  const options = { socketUrl: server.socketUrl, frames: 60 }
  try {
    const runs: Comparison[] = []
    for (let run = 0; run < SOUND_RUNS; run++)
      runs.push(await pages.run<Comparison>('call', 'runCallUplinkBench', options))
    // Taken from a single run, so both delays in the row were measured under the same conditions.
    const { ours, bare } = middleOf(runs)
    return [
      {
        what: 'Call: from the finished frame to the service',
        unit: 'ms',
        ours,
        rival: bare,
        aim: { ratio: 1.2 },
      },
      {
        what: "Call: from a chunk's arrival to its sound, beyond the lead of 30 ms",
        unit: 'ms',
        ours: await pages.run<number>('call', 'runCallPlaybackBench', options),
        aim: { amount: 10 },
      },
    ]
  } finally {
    // Runs when a bench throws as well, so a failed measurement leaves no server behind.
    await server.close()
  }
}

export async function measureCall(pages: BenchPages): Promise<Figure[]> {
  const sound = await measureCallSound(pages)
  // Has to come before the two weighings below, which are pointed at CLIENT_DIST and would
  // otherwise weigh whatever an earlier build left there.
  await buildClient(LOCAL_API_BASE)
  const script: Figure = {
    what: "Call: script before a guest's form, beside the home screen's",
    unit: 'kB',
    ours: weighFirstScreen(CLIENT_DIST, 'guest').kilobytes,
    rival: weighFirstScreen(CLIENT_DIST).kilobytes,
    aim: { ratio: 1 },
  }
  return [...sound, script]
}
