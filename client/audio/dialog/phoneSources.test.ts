import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import { toast } from '@/kit/toast'
import { IosAppAudioBroadcastCancelledError, broadcast } from '../phone/broadcastState'
import { useAudioStreamStore } from '../store'
import { connectPort } from '@/core/port'
import { phoneAudioPort } from '../phone/port'
import { sourceDialogTaskPort } from './ports'
import { useComputerSound } from './useComputerSound'
import { useMicrophone } from './useMicrophone'
import { useSourceSwitching } from './useSourceSwitching'

/** What was asked of the task, the phone and the host, and what the user read. */
let asked: string[]
/**
 * Makes an async function that records its name and only those arguments that are strings. A
 * switch to the microphone with a null device id is thus noted as "task microphone".
 */
const note =
  <T>(name: string, answer?: T) =>
  async (...given: unknown[]): Promise<T> => {
    asked.push([name, ...given.filter((one) => typeof one === 'string')].join(' '))
    return answer as T
  }

/**
 * Joins both parts as the dialog would: they share one switching state, and the microphone can
 * turn the computer's sound off.
 */
function hold(platform: 'ios' | 'android') {
  window.Capacitor = { isNativePlatform: () => true, getPlatform: () => platform }
  const props = reactive({ allowSystemAudio: true, visible: true })
  const switching = useSourceSwitching()
  const computer = useComputerSound(props, switching, () => void asked.push('close'))
  const microphone = useMicrophone(props, {
    switching,
    ownInputs: () => [{ deviceId: 'headset', label: 'Headset' }],
    headsetName: () => null,
    turnComputerSoundOff: () => computer.change(false),
    chooseForSetup: () => {},
  })
  return { computer, microphone }
}
const setBroadcast = (startPending: boolean, deferredHandoff = false): void => {
  broadcast.startPending.value = startPending
  broadcast.deferredHandoff.value = deferredHandoff
}

beforeEach(() => {
  asked = []
  setActivePinia(createPinia())
  connectPort(sourceDialogTaskPort, {
    isLive: () => true,
    switchIosTranslationAudioSource: note('task'),
    interruptAllTts: () => {},
  })
  connectPort(phoneAudioPort, {
    presentIosBroadcastPicker: note('picker', true),
    abortIosBroadcastStart: note('abort'),
    // push returns the new length, which is at least 1, so this both records the call and answers
    // true.
    cancelIosBroadcastStart: () => asked.push('cancel') > 0,
  })
  for (const type of ['success', 'error'] as const) {
    vi.spyOn(toast, type).mockImplementation((text) => {
      asked.push(String(text))
      return { close() {} }
    })
  }
})
afterEach(() => {
  setBroadcast(false)
  delete window.Capacitor
  vi.restoreAllMocks()
})

// The dialog closes before the task is switched. Turning the microphone off while it is the source
// does nothing, as the task would be left with no sound.
it('on an iPhone a live task changes its source and never goes without one', async () => {
  const { computer, microphone } = hold('ios')
  await computer.change(true)
  expect(asked).toEqual(['close', 'task internal', 'Internal phone audio has been activated.'])
  asked = []
  await microphone.change(false)
  expect(asked).toEqual([])
  await microphone.change(true)
  expect(asked).toEqual(['task microphone', 'Microphone enabled'])

  asked = []
  const cancelled = new IosAppAudioBroadcastCancelledError()
  connectPort(sourceDialogTaskPort, { switchIosTranslationAudioSource: () => Promise.reject(cancelled) })
  await computer.change(true)
  // Cancelling the broadcast is the user's own decision, so no error is shown after the dialog has
  // closed.
  expect(asked).toEqual(['close'])
})

// With a start pending, the computer's box brings the picker back and the microphone's box cancels
// the start. With a deferred handoff, the microphone's box aborts the start and then moves the
// task to the microphone.
it('while an iPhone asks for its broadcast, the boxes show the question again or take it back', async () => {
  const { computer, microphone } = hold('ios')
  setBroadcast(true)
  await computer.change(true)
  await microphone.change(true)
  expect(asked).toEqual(['picker', 'cancel'])
  asked = []
  setBroadcast(true, true)
  await microphone.change(true)
  expect(asked).toEqual(['abort', 'task microphone', 'Microphone enabled'])
})

it('on Android the microphone in use keeps its mark until the next one is open', async () => {
  const audio = useAudioStreamStore()
  const { microphone } = hold('android')
  let open = (): void => {}
  // The resolver exists only once selectMicrophone has been called. Nothing is awaited before
  // open() below, so choose must make that call synchronously, or the test would wait forever.
  audio.selectMicrophone = () => new Promise((resolve) => (open = () => resolve('selected')))
  const choice = microphone.choose(microphone.rows.value[1]!)
  const marks = () => microphone.rows.value.map((row) => [row.isSelected, row.isPending])
  expect(marks()).toEqual([
    [true, false],
    [false, true],
  ])
  open()
  await choice
  // The pending mark is gone, but the headset isn't selected either: the replaced selectMicrophone
  // changes nothing in the store.
  expect(marks()[1]).toEqual([false, false])
})
