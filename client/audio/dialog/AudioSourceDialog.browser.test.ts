/*
 * Drives the source dialog in a real browser, with two fake microphones, Desk and Room, that play
 * a tone. A button in a positioned box opens the dialog, and the tests then act through roles and
 * labels as a user would. They judge by the notices, the marked rows, the requests that reached
 * the devices and the state of the audio store. The host's state, the list of told choices and
 * local storage outlive a single test, so each test begins by resetting them, and the store is
 * cleaned up before the fake devices are removed.
 */
import { messageDefaults } from 'element-plus/es/components/message/index.mjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import { focused, put, type Stage, still } from '@/kit/testing/stage'
import { closeToasts } from '@/kit/toast'
import { useAudioStreamStore } from '../store'
import { createToneWav, installWavDevices, type WavDevices } from '../testing/wavDevices'
import AudioSourceDialog from './AudioSourceDialog.vue'

// A slow machine takes longer for a test than a notice stays.
Object.assign(messageDefaults, { duration: 0 })

type Props = InstanceType<typeof AudioSourceDialog>['$props']

let stage: Stage
let devices: WavDevices
const host = reactive({ visible: false, top: 20 })
const told: unknown[] = []

/**
 * Draws the dialog around its trigger. The props come last in the object, so a test can replace
 * any of the defaults, and host.top moves the trigger while the dialog is mounted.
 */
function draw(props: Props = {}): void {
  stage = put(() =>
    h('div', { style: { position: 'fixed', top: `${host.top}px`, left: '40px' } }, [
      h(
        AudioSourceDialog,
        {
          settingsLayout: true,
          visible: host.visible,
          'onUpdate:visible': (visible: boolean) => (host.visible = visible),
          onSelectSetupMicrophone: (id: string) => told.push(id),
          onRefreshSetupMicrophones: () => told.push('refresh'),
          ...props,
        },
        () => h('button', 'Sound'),
      ),
    ]),
  )
}
/**
 * Goes through the trigger instead of setting host.visible, so that the button holds the focus
 * beforehand and can get it back.
 */
async function open(props?: Props): Promise<void> {
  draw(props)
  await userEvent.click(page.getByRole('button', { name: 'Sound' }))
  await still()
}
const box = () => page.getByRole('checkbox', { name: 'Microphone Audio' })
const row = (name: string) => page.getByRole('radiogroup', { name: 'Microphone Audio' }).getByText(name)
/**
 * Reads the marks of all the lists in document order: the microphone's comes first, then the
 * speaker's, as in "Room", "Default Speaker".
 */
const marked = (): string[] =>
  [...document.querySelectorAll('.source-devices [aria-checked=true]')].map((one) => one.textContent.trim())
const notices = (): string[] =>
  [...document.querySelectorAll('.el-message')].map((one) => one.textContent.trim())

beforeEach(() => {
  const wav = createToneWav(440, 0.5)
  devices = installWavDevices([
    { deviceId: 'desk', label: 'Desk', wav },
    { deviceId: 'room', label: 'Room', wav },
  ])
  Object.assign(host, { visible: false, top: 20 })
  told.length = 0
  localStorage.clear()
  // Keeps the expected errors, such as the refused permission, out of the test's output. The spies
  // go away with restoreAllMocks.
  for (const level of ['error', 'warn', 'info', 'log', 'debug'] as const)
    vi.spyOn(console, level).mockReturnValue()
})
afterEach(async () => {
  // The store lets go of its streams while the fake devices are still installed; the devices are
  // removed only near the end.
  useAudioStreamStore().cleanup()
  stage.clear()
  closeToasts()
  for (const notice of document.querySelectorAll('.el-message')) notice.remove()
  await devices.remove()
  vi.restoreAllMocks()
})

// A refusal leaves one notice, an unchecked box and a reason inside the dialog. The reason goes
// away as soon as a later attempt succeeds.
it('shows what became of each choice, a refused one included', async () => {
  devices.refuseWith = new DOMException('Permission denied', 'NotAllowedError')
  await open()
  await userEvent.click(box())
  await vi.waitFor(() => expect(notices()).toHaveLength(1))
  await expect.element(box()).not.toBeChecked()
  const reason = page.getByRole('dialog').getByText('Click the icon in the address bar')
  await expect.element(reason).toBeVisible()

  devices.refuseWith = null
  await userEvent.click(box())
  await vi.waitFor(() => expect(notices()).toContain('Microphone enabled'))
  await expect.element(box()).toBeChecked()
  await expect.element(reason).not.toBeInTheDocument()

  await userEvent.click(row('Room'))
  await vi.waitFor(() => expect(marked()).toEqual(['Room', 'Default Speaker']))
  // Without this wait the second click on Room could be ignored because a switch is still under
  // way, and the test would pass for the wrong reason.
  await vi.waitFor(() => expect(useAudioStreamStore().getAudioState.isSwitchingAudioSource).toBe(false))
  // Counted before the second click: choosing the row that is already in use may neither ask for a
  // device nor show a notice.
  const asked = devices.requests.length
  const told = notices().length
  await userEvent.click(row('Room'))
  expect([devices.requests.length, notices().length]).toEqual([asked, told])
})

// Holds back the permission for Room, and meanwhile clicks the box and another row. Both clicks
// must be lost: the box stays checked, and Room is the one marked in the end.
it('takes no other wish while a microphone opens', async () => {
  await open()
  await userEvent.click(box())
  await expect.element(box()).toBeChecked()
  await vi.waitFor(() => expect(notices()).toHaveLength(1))

  const { getUserMedia } = navigator.mediaDevices
  // The promise's executor runs at once, so letIn is the real resolver before anything can call
  // it.
  let letIn = (): void => {}
  const permission = new Promise<void>((resolve) => (letIn = resolve))
  navigator.mediaDevices.getUserMedia = async (wish) => {
    await permission
    return await getUserMedia(wish)
  }
  await userEvent.click(row('Room'))
  // The clicks below mean something only once the switch has begun.
  await vi.waitFor(() => expect(useAudioStreamStore().getAudioState.isSwitchingAudioSource).toBe(true))
  await userEvent.click(box())
  await userEvent.click(row('Desk'))
  await expect.element(box()).toBeChecked()
  letIn()
  await vi.waitFor(() => expect(useAudioStreamStore().getAudioState.deviceState).toBe('READY'))
  // The single notice is the one from switching the microphone on; neither the change to Room nor
  // the ignored clicks added another.
  expect([marked()[0], notices().length]).toEqual(['Room', 1])
})

// During setup the dialog opens no device itself. A chosen row goes to the host as an id, and the
// box sets the mute flag of the call.
it('only tells its host what was chosen for a call that is being set up', async () => {
  const call = reactive({
    micMuted: false,
    inputDeviceId: 'desk',
    inputUnavailable: false,
    inputLevel: 0,
    outputDeviceId: '',
    outputBlocked: false,
    pendingOutput: null,
    outputLevel: 0,
    setMicMuted: (muted: boolean) => void (call.micMuted = muted),
    switchMicrophone: async () => {},
    usesWebMicrophone: () => true,
    supportsOutputSelection: () => false,
    setOutputDevice: async () => {},
  })
  const listed = [{ deviceId: 'own', label: 'Headset' }]
  await open({
    callRuntime: call,
    setupMicrophones: { selected: 'own', devices: listed, speakers: [], level: 60 },
  })
  expect(marked()).toEqual(['Headset', 'Follow system'])
  // The level of 60 from setupMicrophones lights 17 elements of the meter.
  expect(document.querySelectorAll('.source-check .is-lit')).toHaveLength(17)
  await userEvent.click(row('Default Microphone'))
  await userEvent.click(row('Headset'))
  // The lists are read again every two seconds, however long this takes.
  expect(told.filter((what) => what !== 'refresh')).toEqual(['', 'own'])
  await userEvent.click(box())
  // The box was checked, so the click mutes the call, without a notice and without a request for a
  // microphone.
  expect([call.micMuted, notices(), devices.requests]).toEqual([true, [], []])
})

// The first half has the trigger low in the window, so the panel must stand above it; the second
// makes the window too low for the whole panel, so its content must scroll.
it('stands where it has room, scrolls, and gives the focus back', async () => {
  host.top = 560
  await open()
  const panel = page.getByRole('dialog', { name: 'Select Audio Source' })
  const { top, bottom } = panel.element().getBoundingClientRect()
  // The panel ends 8 pixels above the trigger: 560 - 8 = 552. On opening, the focus moves to the
  // panel.
  expect([focused(), bottom]).toEqual(['Select Audio Source', 552])
  expect(top).toBeGreaterThan(0)

  await page.viewport(1200, 320)
  host.top = 20
  await still()
  const scroller = panel.element().querySelector('.settings-audio-scroll')!
  expect(scroller.scrollHeight).toBeGreaterThan(scroller.clientHeight)
  // A window 320 pixels high less 16 at its edge leaves 304. Those 16 and the 8 at the trigger
  // make up the 24 of CLEARANCE_PX.
  expect(panel.element().getBoundingClientRect().bottom).toBeLessThanOrEqual(304)
  await userEvent.keyboard('{Escape}')
  await still()
  expect([host.visible, focused()]).toEqual([false, 'Sound'])
  // The size of the page outlasts the test, so the next one would otherwise run in the low window.
  await page.viewport(1200, 800)
})

it('opens the chosen microphone again after it was switched off and on', async () => {
  await open()
  await userEvent.click(box())
  await vi.waitFor(() => expect(notices()).toContain('Microphone enabled'))
  await userEvent.click(row('Room'))
  await vi.waitFor(() => expect(useAudioStreamStore().currentActualDeviceName).toBe('Room'))
  // Room's name may show before the switch has ended, and the box takes a click only when it is
  // enabled.
  await expect.element(box()).toBeEnabled()
  await userEvent.click(box())
  await vi.waitFor(() => expect(notices()).toContain('Microphone disabled'))
  await userEvent.click(box())
  // Exactly one live track also shows that the earlier streams were stopped, not only that Room
  // was opened.
  await vi.waitFor(() => expect(devices.liveTracks().map(({ label }) => label)).toEqual(['Room']))
})
