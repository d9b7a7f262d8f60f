import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { watch } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { useUiStore } from '@/core/ui'
import { usePersistentToast } from '@/kit'
import { toast } from '@/kit/toast'
import { loadLocale, t } from '@/locales'
import { ttsOutputLevel } from '@/realtime/speech'
import type { TtsSound } from '@/realtime/task'
import { createTtsSound } from '../player/createTtsSound'
import { serveVoices } from '../player/testing/fakeVoices'
import { toneClip } from '../player/testing/toneClip'
import { createWebAudioTtsPlayer } from './webAudioPlayer'

const virtualMic = vi.hoisted(() => ({
  ensureMacSystemVirtualMicConnected: vi.fn(),
  ensureWindowsSystemVirtualMicRelay: vi.fn(),
}))
vi.mock('@/audio/virtualMic', () => virtualMic)
const device = vi.hoisted(() => ({ isIphone: false }))
vi.mock('@/core/platform', async (original) => ({
  ...(await original<typeof import('@/core/platform')>()),
  isIosApp: () => device.isIphone,
}))

let player: TtsSound
let heard: string[]
/** The audio that the service answers for a text; a short tone unless named here. */
let audio: Record<string, string>

function openPlayer(): void {
  player = createTtsSound('zh-en')
  player.setTtsOptions({ enabled: true })
  heard = []
  watch(player.isPlaying, (isOn) => isOn && heard.push(player.currentPlayingText.value!), { flush: 'sync' })
}

beforeEach(async () => {
  localStorage.clear()
  await loadLocale('en-US')
  setActivePinia(createPinia())
  vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)
  audio = {}
  serveVoices(({ text, answer }) => answer({ audioDataBase64: audio[text] ?? toneClip(10) }))
  device.isIphone = false
  openPlayer()
})
afterEach(async () => {
  await player.dispose()
  vi.restoreAllMocks()
})

const say = (...texts: string[]) => texts.forEach((text) => player.addSentenceToQueue(text, 'zh-en', text))
const finished = () => expect.poll(() => player.isBroadcasting.value).toBe(false)
const [FIRST, SECOND, THIRD] = ['The first sentence.', 'The second sentence.', 'The third sentence.']

it.each([
  ['no base64', '%%% not base64 %%%'],
  ['undecodable', btoa('These bytes are no sound at all.'.repeat(20))],
  ['empty', ''],
  ['without samples', toneClip(0)],
])('skips audio that is %s, and plays the next', async (_name, bad) => {
  audio[FIRST] = bad
  say(FIRST, SECOND, THIRD)
  await finished()
  expect(heard.filter((text) => text !== FIRST)).toEqual([SECOND, THIRD])
  expect(useUiStore().showPlayTtsMask).toBe(false)
})

it('asks for a press when the browser refuses to play, and tries the next clip', async () => {
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValueOnce(new DOMException('', 'NotAllowedError'))
  say(FIRST, SECOND)
  await finished()
  expect([useUiStore().showPlayTtsMask, heard]).toEqual([true, [SECOND]])
})

it('speaks long after a press where only an element may start that was loaded within one', async () => {
  const { play, load } = HTMLMediaElement.prototype
  const unlocked = new WeakSet<HTMLMediaElement>()
  vi.spyOn(HTMLMediaElement.prototype, 'load').mockImplementation(function (this: HTMLMediaElement) {
    if (window.event?.type === 'click') unlocked.add(this)
    load.call(this)
  })
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(function (this: HTMLMediaElement) {
    return unlocked.has(this) ? play.call(this) : Promise.reject(new DOMException('', 'NotAllowedError'))
  })
  document.body.click()
  audio[FIRST] = toneClip(800)
  say(FIRST)
  await expect.poll(() => ttsOutputLevel.value).toBeGreaterThan(0)
  document.body.click()
  await finished()
  const isRefused = useUiStore().showPlayTtsMask
  expect([heard, player.lastPlayStatus.value, isRefused]).toEqual([[FIRST], 'success', false])
})

it('is silent at no volume also where only the buttons of the device change it', async () => {
  const started = vi.spyOn(HTMLMediaElement.prototype, 'play')
  audio[FIRST] = toneClip(1500)
  player.setTtsOptions({ volume: 0 })
  say(FIRST)
  await expect.poll(() => heard).toEqual([FIRST])
  const { muted } = started.mock.contexts[0] as HTMLMediaElement
  player.setTtsOptions({ volume: 0.5 })
  expect([muted, (started.mock.contexts[0] as HTMLMediaElement).muted]).toEqual([true, false])
})

it.each(['before the first clip', 'in the middle of a clip'])(
  'falls back to the default from a device that is gone %s',
  async (when) => {
    const userConfig = useUserConfigStore()
    audio[FIRST] = toneClip(1500)
    if (when === 'before the first clip') userConfig.saveSpeakerDeviceId('unplugged')
    say(FIRST, SECOND)
    await expect.poll(() => ttsOutputLevel.value).toBeGreaterThan(0)
    if (when !== 'before the first clip') userConfig.saveSpeakerDeviceId('unplugged')
    await finished()
    expect([heard, userConfig.config.audioSource.speakerDeviceId]).toEqual([[FIRST, SECOND], null])
    expect(toast.warning).toHaveBeenCalledExactlyOnceWith(
      `${t('audioSource.speakerFailed')}；Switched to Default Speaker`,
    )
  },
)

describe('a clip that is paused from outside, as by a headset', () => {
  const { toasts } = usePersistentToast()

  /** The element, as the system has it, once the first sentence can be heard. */
  async function pauseFirst(): Promise<HTMLMediaElement> {
    const started = vi.spyOn(HTMLMediaElement.prototype, 'play')
    audio[FIRST] = toneClip(1500)
    say(FIRST, SECOND)
    await expect.poll(() => heard).toEqual([FIRST])
    const element = started.mock.contexts[0] as HTMLMediaElement
    element.pause()
    await expect.poll(() => toasts.map(({ message }) => message)).toEqual(['Voice playback: Paused'])
    expect([heard, player.isPlaying.value]).toEqual([[FIRST], false])
    return element
  }

  it('gives way as soon as something new is said', async () => {
    await pauseFirst()
    say(THIRD)
    await finished()
    expect([heard, toasts]).toEqual([[FIRST, SECOND, THIRD], []])
  })

  it.each<[string, (element: HTMLMediaElement) => unknown]>([
    ['the headset', (element) => element.play()],
    ['the notice', () => toasts[0]!.action!.onClick()],
  ])('goes on where it was at a press on %s', async (_name, press) => {
    const element = await pauseFirst()
    const position = element.currentTime
    await press(element)
    await expect.poll(() => heard).toEqual([FIRST, FIRST])
    expect(element.currentTime).toBeGreaterThanOrEqual(position)
    await finished()
    expect([heard, toasts]).toEqual([[FIRST, FIRST, SECOND], []])
  })
})

it('wakes the context that carries the sound when the system suspends it', async () => {
  const connect = vi.spyOn(AudioContext.prototype, 'createMediaElementSource')
  audio[FIRST] = toneClip(1000)
  say(FIRST, SECOND)
  await expect.poll(() => connect.mock.contexts).toHaveLength(1)
  await (connect.mock.contexts[0] as AudioContext).suspend()
  await finished()
  expect(heard.at(-1)).toBe(SECOND)
  expect(player.lastPlayStatus.value).toBe('success')
})

it('follows a change of device with the context that carries the sound', async () => {
  await navigator.mediaDevices.getUserMedia({ audio: true }).then((stream) => stream.getTracks()[0]!.stop())
  const devices = await navigator.mediaDevices.enumerateDevices()
  const { deviceId } = devices.findLast(({ kind }) => kind === 'audiooutput')!
  const connect = vi.spyOn(AudioContext.prototype, 'createMediaElementSource')
  audio[FIRST] = toneClip(500)
  say(FIRST)
  await expect.poll(() => connect.mock.contexts).toHaveLength(1)
  useUserConfigStore().saveSpeakerDeviceId(deviceId)
  say(SECOND)
  await finished()
  expect(connect.mock.contexts[0]).toMatchObject({ sinkId: deviceId, state: 'running' })
  expect(heard).toEqual([FIRST, SECOND])
  expect(toast.warning).not.toHaveBeenCalled()
})

it('keeps the virtual microphone connected at each clip', async () => {
  useUserConfigStore().config.audioSource.virtualMicEnabled = true
  say(FIRST, SECOND)
  await expect.poll(() => virtualMic.ensureMacSystemVirtualMicConnected).toHaveBeenCalledTimes(2)
  expect(virtualMic.ensureWindowsSystemVirtualMicRelay).toHaveBeenCalledTimes(2)
})

it('plays a clip as a stream, as an iPhone needs it, and leaves the element empty', async () => {
  const states: string[] = []
  const webAudio = createWebAudioTtsPlayer({ onHealthChange: ({ state }) => states.push(state) })
  const element = new Audio()
  const onEnded = vi.fn()
  const clip = (ms: number) => ({
    audioDataBase64: toneClip(ms),
    player: element,
    volume: 1,
    onEnded,
  })
  const overtaken = webAudio.play(clip(5000))
  expect(await Promise.all([overtaken, webAudio.play(clip(1500))])).toEqual([false, true])
  expect([states.at(-1), webAudio.ownsPlayerSource(element)]).toEqual(['playing', true])
  await expect.poll(() => onEnded).toHaveBeenCalledOnce()
  expect([states.at(-1), element.srcObject]).toEqual(['ready', null])
  await webAudio.dispose()
  expect(await webAudio.play(clip(100))).toBe(false)
})

it('plays all that comes at once after a call has taken the sound from an iPhone', async () => {
  await player.dispose()
  device.isIphone = true
  openPlayer()
  const connect = vi.spyOn(AudioContext.prototype, 'createMediaStreamDestination')
  const receive = (...texts: string[]) =>
    texts.forEach((text) =>
      player.handleTtsAudioData('zh-en', { text, transType: 'zh-en', audioDataBase64: toneClip(200) }),
    )
  receive(FIRST)
  await finished()
  await (connect.mock.contexts[0] as AudioContext).suspend()
  await expect.poll(() => player.playbackHealth.value.state).toBe('suspended')
  receive(SECOND, THIRD)
  await finished()
  expect(heard).toEqual([FIRST, SECOND, THIRD])
})

it('leaves no address, element, context or frame loop behind after many sentences', async () => {
  const made = vi.spyOn(URL, 'createObjectURL')
  const released = vi.spyOn(URL, 'revokeObjectURL')
  const started = vi.spyOn(HTMLMediaElement.prototype, 'play')
  const connected = vi.spyOn(AudioContext.prototype, 'createMediaElementSource')
  serveVoices(({ answer }) => answer({ audioDataBase64: toneClip(1) }))
  say(...Array.from({ length: 60 }, (_, at) => `This is sentence ${at}.`))
  await finished()

  expect(made).toHaveBeenCalledTimes(60)
  expect(released.mock.calls.flat()).toEqual(made.mock.results.map(({ value }) => value))
  const elements = [...new Set(started.mock.contexts)] as HTMLAudioElement[]
  expect(elements.map(({ src }) => src.slice(0, 5))).toEqual(['data:'])
  expect(connected).toHaveBeenCalledOnce()
  const twoFrames = new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 50)))
  const frames = vi.spyOn(window, 'requestAnimationFrame')
  await twoFrames
  expect([frames.mock.calls.length, ttsOutputLevel.value]).toEqual([0, 0])
  await player.dispose()
  expect(connected.mock.contexts[0]).toMatchObject({ state: 'closed' })
})
