/** A text as the MP3 that the service hands out. */
import type { World } from '../world'
import { speakWithEspeak } from './espeak'
import { markedTone } from './markedTones'
import { encodeMp3, MP3_SAMPLE_RATE } from './mp3'
import { findVoice, type VoiceRequest } from './voices'

const WORDS_PER_MINUTE = 165
const LONGEST_TEXT = 1000

export interface SpeechRequest extends VoiceRequest {
  text: string
  language: string
}

/** The bare samples, for whoever streams them. */
export async function speak(world: World, request: SpeechRequest): Promise<Int16Array> {
  const { name, variant, pitch } = findVoice(request)
  // Cut before the branch, so a tone's mark holds the shortened text as well.
  const text = request.text.slice(0, LONGEST_TEXT)
  // Speed is held between 0.5 and 2, and 1 is taken if none is given: a speed of 3 gives 330 words
  // a minute, 0.1 gives 83.
  const wordsPerMinute = Math.round(WORDS_PER_MINUTE * Math.min(2, Math.max(0.5, request.speed ?? 1)))
  return world.settings.speech === 'tones'
    ? markedTone(world, { text, voice: name })
    : await speakWithEspeak({ text, language: request.language, variant, pitch, wordsPerMinute })
}

/**
 * The duration in seconds comes from the samples, not from the file: 11,025 samples at 22,050 Hz
 * last 0.5.
 */
export async function synthesize(world: World, request: SpeechRequest) {
  const samples = await speak(world, request)
  return {
    audioDataBase64: (await encodeMp3(samples)).toString('base64'),
    duration: samples.length / MP3_SAMPLE_RATE,
  }
}
