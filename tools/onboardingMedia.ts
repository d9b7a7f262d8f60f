/**
 * Makes the narrations, sounds and background frames of the onboarding, which are checked in:
 * `node --import tsx tools/onboardingMedia.ts`. The frames need ImageMagick's `convert`.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { speakWithEspeak } from '../local/service/speech/espeak'
import { encodeMp3, MP3_SAMPLE_RATE } from '../local/service/speech/mp3'

const FOLDER = 'client/features/onboarding/content/media'
const SPEECH_BITS_PER_SECOND = 32_000

const SPEAKER_TESTS = {
  'de-DE': 'Wenn Sie diese Stimme hören, funktioniert Ihr Lautsprecher.',
  'en-US': 'If you can hear this voice, your speaker is working.',
  'es-ES': 'Si oyes esta voz, tu altavoz funciona.',
  'fr-FR': 'Si vous entendez cette voix, votre haut-parleur fonctionne.',
  'it-IT': 'Se senti questa voce, il tuo altoparlante funziona.',
  'ja-JP': 'この こえが きこえたら、スピーカーは せいじょうです。',
  'ko-KR': '이 목소리가 들리면 스피커가 정상입니다.',
  'pt-PT': 'Se consegue ouvir esta voz, o seu altifalante está a funcionar.',
  'ru-RU': 'Если вы слышите этот голос, ваш динамик работает.',
  'zh-CN': '如果你能听到这个声音，说明扬声器工作正常。',
  'zh-TW': '如果你能聽到這個聲音，表示喇叭運作正常。',
}
/** The synthesiser reads only the kana of Japanese. */
const JAPANESE_GUIDE =
  'この ページの ぶんしょうを こえに だして よんで ください。かいぎの リアルタイム ほんやくが じどうてきに はじまります。'

/**
 * Only the first two letters of the locale choose the voice, so zh-CN and zh-TW are both read as
 * `zh` and differ by their text alone.
 */
async function writeSpeech(name: string, locale: string, text: string): Promise<void> {
  const voice = { language: locale.slice(0, 2), variant: 'f3', pitch: 52, wordsPerMinute: 170 }
  const samples = await speakWithEspeak({ text, ...voice })
  writeFileSync(`${FOLDER}/${locale}-${name}.mp3`, await encodeMp3(samples, SPEECH_BITS_PER_SECOND))
}

interface Note {
  hertz: number
  atSeconds: number
  attackSeconds: number
  decaySeconds: number
}

/** Soft bells: a tone with two fading overtones. */
function ring(notes: readonly Note[], seconds: number, level: number): Int16Array {
  // An Int16Array wraps around on overflow instead of clipping, so `level` has to leave room for
  // all notes at once. One note reaches at most 1 + 1/4 + 1/9, about 1.36. Five of them at 0.09
  // stay under 0.62, and four at 0.16 under 0.88.
  return Int16Array.from({ length: seconds * MP3_SAMPLE_RATE }, (_, index) => {
    const now = index / MP3_SAMPLE_RATE
    let sum = 0
    for (const { hertz, atSeconds, attackSeconds, decaySeconds } of notes) {
      // Before its start a note has age 0, where both the sine and the attack are 0, so it is
      // silent without a check.
      const age = Math.max(0, now - atSeconds)
      // The overtone `times` is that much higher, fades that much faster and starts at 1 / times²
      // of the strength: the third has a ninth.
      const partial = (times: number): number =>
        (Math.sin(2 * Math.PI * hertz * times * age) * Math.exp((-age * times) / decaySeconds)) / times ** 2
      sum += Math.min(1, age / attackSeconds) * (partial(1) + partial(2) + partial(3))
    }
    // The last 0.4 seconds fade to nothing, so that a bell still ringing at the end isn't cut off
    // with a click.
    return sum * level * Math.min(1, (seconds - now) / 0.4) * 32_767
  })
}

const arpeggio = (
  chord: number[],
  stepSeconds: number,
  attackSeconds: number,
  decaySeconds: number,
): Note[] =>
  chord.map((hertz, index) => ({ hertz, atSeconds: index * stepSeconds, attackSeconds, decaySeconds }))

/** From a white sheet to the window's floor. */
const FRAME_GREYS = [255, 253, 250, 248, 245]

/**
 * `frame` is the index that forEach passes, so the five files are numbered 0, 400, 800, 1200 and
 * 1600. Lossless, because neighbouring greys differ by only two or three steps.
 */
function writeFrame(grey: number, frame: number): void {
  const file = `${FOLDER}/intro-background-${frame * 400}.webp`
  execFileSync('convert', [
    '-size',
    '16x10',
    `xc:rgb(${grey},${grey},${grey})`,
    '-define',
    'webp:lossless=true',
    file,
  ])
}

// Comes first, since writing a file doesn't create its folder. One that is already there is no
// error.
mkdirSync(FOLDER, { recursive: true })
for (const [locale, speakerTest] of Object.entries(SPEAKER_TESTS)) {
  // Each locale in SPEAKER_TESTS needs its own onboarding texts, or the run stops here.
  const { default: texts } = await import(`../client/locales/${locale}/onboarding.ts`)
  await writeSpeech(
    'guide',
    locale,
    locale === 'ja-JP' ? JAPANESE_GUIDE : texts.onboarding.translation.voiceGuide,
  )
  await writeSpeech('speaker', locale, speakerTest)
}
/**
 * The last of the five notes begins at 4 × 0.16 = 0.64 seconds and is at full attack by 1.14, well
 * before the fade at 2.1.
 */
const intro = ring(arpeggio([220, 329.63, 440, 554.37, 659.25], 0.16, 0.5, 1.1), 2.5, 0.09)
const completion = ring(arpeggio([523.25, 659.25, 783.99, 1046.5], 0.09, 0.006, 0.45), 1.6, 0.16)
writeFileSync(`${FOLDER}/intro.mp3`, await encodeMp3(intro))
writeFileSync(`${FOLDER}/completion.mp3`, await encodeMp3(completion))
FRAME_GREYS.forEach(writeFrame)
