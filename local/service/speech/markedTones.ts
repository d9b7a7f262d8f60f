/** For tests: in place of speech a short tone, whose pitch tells what was said and by which voice. */
import type { World } from '../world'
import { MP3_SAMPLE_RATE } from './mp3'

export interface Mark {
  text: string
  voice: string
}

const FIRST_HZ = 400
const STEP_HZ = 60
const TONE_SECONDS = 0.5

const marksOf = (world: World): Mark[] => world.area('marked tones', () => [])

export function markedTone(world: World, mark: Mark): Int16Array {
  const marks = marksOf(world)
  const known = marks.findIndex(({ text, voice }) => text === mark.text && voice === mark.voice)
  const hertz = FIRST_HZ + STEP_HZ * (known < 0 ? marks.push(mark) - 1 : known)
  return Int16Array.from(
    { length: MP3_SAMPLE_RATE * TONE_SECONDS },
    (_, at) => 12_000 * Math.sin((2 * Math.PI * hertz * at) / MP3_SAMPLE_RATE),
  )
}

/** What a tone of this pitch stands for. */
export const readMark = (world: World, hertz: number): Mark | undefined =>
  marksOf(world)[Math.round((hertz - FIRST_HZ) / STEP_HZ)]
