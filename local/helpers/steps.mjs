/**
 * The steps that a stand-in plays, one after another; a step may have several of these:
 *
 * - `wait`: milliseconds before it
 * - `text`: goes to the output as it is
 * - `record`: goes to the output as one line of JSON
 * - `sound`: chunks of a rising tone at the pace of real sound, for so many `seconds` or until the end
 * - `error`: goes to the error output
 * - `untilInputCloses`: waits for that
 * - `untilProcessEnds`: waits for the end of the process with this id
 * - `run`: a function
 * - `exit`: ends the program with this code
 */
import { setTimeout as sleep } from 'node:timers/promises'

const FRAMES = 1024
const LEVEL = 12_000
/** The pitch tells which moment of the sound it is, as in the journeys' microphone. */
const LOWEST_HZ = 400
const RISE_HZ_PER_SECOND = 100
const ROUND_SECONDS = 60

const write = (line) => process.stdout.write(line)
const writeRecord = (record) => write(`${JSON.stringify(record)}\n`)

async function playSound({ sampleRate, seconds = Infinity }) {
  const begin = performance.now()
  const samples = new Int16Array(FRAMES)
  let phase = 0
  for (let sequence = 0; (sequence * FRAMES) / sampleRate < seconds; sequence += 1) {
    for (let index = 0; index < FRAMES; index += 1) {
      const time = ((sequence * FRAMES + index) / sampleRate) % ROUND_SECONDS
      phase += (2 * Math.PI * (LOWEST_HZ + RISE_HZ_PER_SECOND * time)) / sampleRate
      samples[index] = Math.round(Math.sin(phase) * LEVEL)
    }
    const pcmBase64 = Buffer.from(samples.buffer).toString('base64')
    writeRecord({ type: 'pcm', sampleRate, channels: 1, frames: FRAMES, sequence, pcmBase64 })
    await sleep(begin + ((sequence + 1) * FRAMES * 1000) / sampleRate - performance.now())
  }
}

function isRunning(processId) {
  try {
    return process.kill(processId, 0)
  } catch {
    return false // no such process
  }
}

export async function play(steps) {
  for (const step of steps) {
    if (step.wait) await sleep(step.wait)
    if (step.text) write(step.text)
    if (step.record) writeRecord(step.record)
    if (step.sound) await playSound(step.sound)
    if (step.error) process.stderr.write(step.error)
    if (step.untilInputCloses) for await (const _ of process.stdin);
    while (step.untilProcessEnds && isRunning(step.untilProcessEnds)) await sleep(500)
    await step.run?.()
    if (step.exit !== undefined) {
      process.exitCode = step.exit
      return
    }
  }
}
