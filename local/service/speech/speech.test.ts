/*
 * Checks the real synthesiser and the MP3 encoder: that speech is audible, that answers reach the
 * right question, and that clips finish in the order in which they were asked for.
 */
import { expect, it } from 'vitest'
import { loudness, SPEECH_LEVEL } from '../sound'
import { speakWithEspeak } from './espeak'
import { encodeMp3, MP3_SAMPLE_RATE } from './mp3'
import { VOICES } from './voices'

const speak = async (text: string, language: string, voice = VOICES[0]): Promise<Buffer> =>
  Buffer.from((await speakWithEspeak({ text, language, ...voice, wordsPerMinute: 165 })).buffer)

// The last case has a language that can't be a code and text full of markup and brackets; it must
// still be spoken.
it.each([
  ['zh', '各位早上好'],
  ['ar', 'صباح الخير'],
  ['tl', 'Magandang umaga'],
  ['../../unknown', '<break time="1s"/> [[h@loU]]'],
])('speaks audibly in %s', async (language, text) => {
  expect(loudness(await speak(text, language))).toBeGreaterThan(SPEECH_LEVEL)
})

it('gives each question its own answer, and each voice its own sound', async () => {
  const [long, ...short] = await Promise.all([
    speak('A sentence that takes a good deal longer than the others.', 'en'),
    ...VOICES.map((voice) => speak('Hello.', 'en', voice)),
  ])
  expect(long!.length).toBeGreaterThan(2 * Math.max(...short.map(({ length }) => length)))
  // Loudness is put into steps of 20, and each voice must land on a step of its own.
  expect(new Set(short.map((sound) => Math.round(loudness(sound) / 20))).size).toBe(VOICES.length)
})

it('does not let a short clip overtake a long one', async () => {
  const finished: number[] = []
  await Promise.all(
    [60, 0, 1].map(async (seconds) => {
      // Without the queue the empty clip would finish first, since it needs no encoding at all.
      await encodeMp3(new Int16Array(seconds * MP3_SAMPLE_RATE))
      finished.push(seconds)
    }),
  )
  expect(finished).toEqual([60, 0, 1])
})
