/** Speech from text. The synthesiser is loaded on first use, and answers in the order of the questions. */
import { Worker } from 'node:worker_threads'

export interface Utterance {
  text: string
  language: string
  /** One of the synthesiser's kinds of voice, such as `f3` or `m3`. */
  variant: string
  /** 0 to 99. */
  pitch: number
  wordsPerMinute: number
}

/** Languages that the synthesiser knows by another code, or only a neighbour of. */
const ESPEAK_LANGUAGES = new Map(
  Object.entries({ zh: 'cmn', zhHant: 'cmn', 'zh-TW': 'cmn', en: 'en-US', no: 'nb', gl: 'pt', tl: 'id' }),
)

const waiting: { resolve(samples: Int16Array): void; reject(error: unknown): void }[] = []
let worker: Worker | undefined

function startWorker(): Worker {
  const started = new Worker(new URL('./espeakWorker.mjs', import.meta.url), { execArgv: [] })
  started.on('message', (samples: Int16Array) => {
    waiting.shift()?.resolve(samples)
    // An idle thread doesn't keep the program from ending.
    if (waiting.length === 0) started.unref()
  })
  started.on('error', (error) => {
    worker = undefined
    for (const { reject } of waiting.splice(0)) reject(error)
  })
  return started
}

/** Mono samples at 22,050 Hz. */
export function speakWithEspeak(utterance: Utterance): Promise<Int16Array> {
  const code = ESPEAK_LANGUAGES.get(utterance.language) ?? utterance.language
  // The synthesiser reads a language as a path, and brackets as commands.
  const language = /^[a-z-]+$/i.test(code) ? code : 'en-US'
  const text = utterance.text.replaceAll(/[<>[\]]/g, ' ')
  worker ??= startWorker()
  worker.ref()
  worker.postMessage({ ...utterance, language, text }, [])
  return new Promise((resolve, reject) => waiting.push({ resolve, reject }))
}
