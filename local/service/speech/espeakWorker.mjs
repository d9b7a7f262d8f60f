// Speaks on a thread of its own, so that live sockets go on meanwhile. Plain JavaScript: a thread starts
// without the loader that reads TypeScript.
import { parentPort as port } from 'node:worker_threads'
import loadEspeak from '@echogarden/espeak-ng-emscripten'

const espeak = new (await loadEspeak()).eSpeakNGWorker()

port.on('message', ({ text, language, variant, pitch, wordsPerMinute }) => {
  const isKnown = espeak.set_voice(`${language}+${variant}`) === 0
  if (!isKnown) espeak.set_voice(`en-US+${variant}`)
  espeak.set_pitch(pitch)
  espeak.set_rate(wordsPerMinute)
  const pieces = []
  espeak.synthesize(text, (samples) => void pieces.push(Buffer.from(samples.buffer)))
  const samples = new Int16Array(Uint8Array.from(Buffer.concat(pieces)).buffer)
  port.postMessage(samples, [samples.buffer])
})
