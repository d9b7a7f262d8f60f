/** Makes the three sounds of a call: `node --import tsx tools/callSounds.ts`. */
import { writeFileSync } from 'node:fs'
import { encodeMp3, MP3_SAMPLE_RATE } from '../local/service/speech/mp3'

const FOLDER = 'client/features/call/runtime/sounds'
const PEAK = 0.85 * 32_767
const ATTACK_SECONDS = 0.008
const FADE_SECONDS = 0.15

/** A soft mallet on a wooden bar: the overtones are quiet, and the higher they are the sooner they die. */
const PARTIALS = [
  { multiple: 1, level: 1, decaySeconds: 0.26 },
  { multiple: 2, level: 0.14, decaySeconds: 0.14 },
  { multiple: 4, level: 0.07, decaySeconds: 0.04 },
]

const [A4, D5, E5, F_SHARP5, A5] = [440, 587.33, 659.26, 739.99, 880]

type Note = readonly [atSeconds: number, hertz: number, level: number]

/** All in D major. The ring asks, the connection rises, the end comes down. */
const SOUNDS: Record<string, { seconds: number; notes: Note[] }> = {
  waiting: {
    seconds: 1.5,
    notes: [
      [0, D5, 0.8],
      [0.16, F_SHARP5, 0.75],
      [0.32, A5, 0.8],
      [0.64, E5, 0.9],
    ],
  },
  connected: {
    seconds: 0.8,
    notes: [
      [0, D5, 0.8],
      [0.11, A5, 1],
    ],
  },
  ended: {
    seconds: 0.9,
    notes: [
      [0, F_SHARP5, 0.8],
      [0.12, D5, 0.85],
      [0.24, A4, 1],
    ],
  },
}

function strike(hertz: number, seconds: number): number {
  if (seconds < 0) return 0
  const ringing = PARTIALS.map(
    ({ multiple, level, decaySeconds }) =>
      level * Math.exp(-seconds / decaySeconds) * Math.sin(2 * Math.PI * hertz * multiple * seconds),
  )
  return Math.min(1, seconds / ATTACK_SECONDS) * ringing.reduce((sum, part) => sum + part)
}

for (const [name, { seconds, notes }] of Object.entries(SOUNDS)) {
  const wave = Array.from({ length: seconds * MP3_SAMPLE_RATE }, (_, sample) => {
    const now = sample / MP3_SAMPLE_RATE
    const sum = notes.reduce((all, [at, hertz, level]) => all + level * strike(hertz, now - at), 0)
    return sum * Math.min(1, (seconds - now) / FADE_SECONDS)
  })
  const loudest = Math.max(...wave.map(Math.abs))
  const samples = Int16Array.from(wave, (value) => (value / loudest) * PEAK)
  writeFileSync(`${FOLDER}/${name}.mp3`, await encodeMp3(samples))
}
