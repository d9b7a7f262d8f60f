/** A real player between a service and a loudspeaker that the test works by hand. */
import { createPinia, setActivePinia } from 'pinia'
import { onTestFinished, vi } from 'vitest'
import { ref } from 'vue'
import type { MobilePlayOptions } from '@/audio/phone'
import { useUserConfigStore } from '@/core/deviceSettings'
import { toast } from '@/kit/toast'
import { refreshProductTtsCatalog, type TtsSynthesizeResult } from '@/realtime/speech'
import { createTtsSound } from '../createTtsSound'
import { type AskedSynthesis, serveVoices } from './fakeVoices'

export interface Heard {
  text: string
  voice: string
  rate: number
}

/**
 * The clip carries its own text and voice, so the loudspeaker can tell what it plays. encodeURI
 * makes it ASCII first, as btoa throws on characters beyond Latin-1.
 */
const audioOf = (text: string, voice: string): string => btoa(encodeURI(JSON.stringify({ text, voice })))

function createLoudspeaker() {
  const speaker = {
    heard: [] as Heard[],
    playing: null as MobilePlayOptions | null,
    /** Clips that were stopped; a phone may still report their end. */
    stopped: [] as MobilePlayOptions[],
    prepare: async () => true,
    recover: async () => true,
    setVolume: vi.fn(async () => {}),
    dispose: () => speaker.stop(),
    async play(options: MobilePlayOptions) {
      // An overlap is written among the heard, so that a test that compares them fails.
      if (speaker.playing) speaker.heard.push({ text: 'two clips at once', voice: '', rate: 0 })
      speaker.playing = options
      speaker.heard.push({
        ...JSON.parse(decodeURI(atob(options.audioDataBase64))),
        rate: options.playbackRate,
      })
      return true
    },
    async stop() {
      if (speaker.playing) speaker.stopped.push(speaker.playing)
      speaker.playing = null
    },
    finish(how: 'onEnded' | 'onFailed' = 'onEnded'): void {
      const clip = speaker.playing
      // Freed before the callback, which may start the next clip at once: otherwise that one would
      // count as an overlap and then be wiped out.
      speaker.playing = null
      clip?.[how]?.('failed')
    },
  }
  return speaker
}

/**
 * The order matters: the clock is faked before the player can set a timer, the store needs an
 * active pinia, and the catalogue and the saved switch must be there before the player, whose
 * options are first worked out from both.
 */
export async function createPlayerFixture(langPair = 'zh-en') {
  vi.useFakeTimers()
  localStorage.clear()
  setActivePinia(createPinia())
  const addresses = new Set<string>()
  let addressCount = 0
  // A set keeps the order of adding, so the last entry is the new address; what remains in it was
  // not revoked.
  vi.spyOn(URL, 'createObjectURL').mockImplementation(() =>
    [...addresses.add(`blob:${addressCount++}`)].at(-1)!,
  )
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation((address) => void addresses.delete(address))
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  const notices = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)

  const asked: AskedSynthesis[] = []
  serveVoices((synthesis) => asked.push(synthesis))
  await refreshProductTtsCatalog(true)
  const { config } = useUserConfigStore()
  Object.assign(config.panels[0].tts, { enabled: true, playbackDelay: 1 })
  const speaker = createLoudspeaker()
  const isServerSpeaking = ref(false)
  const player = createTtsSound(langPair, false, 0, isServerSpeaking, undefined, true, speaker)
  const run = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
  onTestFinished(async () => {
    // The player is disposed while the clock is still the fake one that its timers belong to.
    await player.dispose()
    vi.useRealTimers()
    vi.restoreAllMocks()
  })

  return {
    player,
    config,
    speaker,
    isServerSpeaking,
    /** Requests that wait for their answer. */
    asked,
    addresses,
    run,
    said: () => notices.mock.calls.map(([notice]) => (notice as { message: string }).message),
    heard: () => speaker.heard.map(({ text }) => text),
    async say(...texts: string[]) {
      for (const text of texts) player.addSentenceToQueue(text, player.ttsOptions.langPair, text)
      // Even 0 ms lets promises and due timers run, so the requests can reach asked before this
      // returns.
      await run()
    },
    push(text: string) {
      const message = { text, transType: langPair, audioDataBase64: audioOf(text, 'server') }
      player.handleTtsAudioData(langPair, message)
    },
    async answer(index = 0, more: TtsSynthesizeResult = {}) {
      // Taken out of the list, so the index counts those that still wait. With none there, no
      // answer is given.
      const [one] = asked.splice(index, 1)
      // What the test passes in comes last, and may replace the audio too.
      one?.answer({ audioDataBase64: audioOf(one.text, one.voiceId), ...more })
      await run()
    },
    async fail(index = 0, error?: Error) {
      asked.splice(index, 1)[0]?.fail(error)
      await run()
    },
  }
}

export type PlayerFixture = Awaited<ReturnType<typeof createPlayerFixture>>
