/*
 * Tests what a panel offers for speech, without mounting a component: which loudspeakers it lists,
 * when a viewer can interrupt, and how a toast tells of a backlog. Each test builds its panel
 * state inside one effect scope on fresh stores, so that stopping the scope ends the watchers and
 * takes away what they showed.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope, nextTick, reactive } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { request } from '@/core/http'
import { usePersistentToast } from '@/kit'
import { loadLocale } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import type { PanelProps } from './panelProps'
import { listSpeechEntries } from './speechEntries'
import { usePanelPlayback } from './usePanelPlayback'
import { createPanelState } from './usePanelState'

let scope: EffectScope
beforeEach(async () => {
  localStorage.clear()
  // Requests stay pending for good, so that no test depends on an answer.
  vi.spyOn(request, 'get').mockReturnValue(new Promise(() => {}))
  setActivePinia(createPinia())
  await loadLocale('en-US')
  scope = effectScope()
})
afterEach(() => scope.stop())

const createPanel = (props: Partial<PanelProps> = {}) =>
  scope.run(() => createPanelState({ index: 0, initTransLang: 'en-zh', ...props }))!

function watchAsViewer() {
  // Reactive, so that a test can act as the player by setting fields and the panel follows.
  const controller = reactive({
    isPlaying: false,
    isAudible: true,
    isPlaybackInterruptible: true,
    ttsBehindLatest: false,
    ttsBacklogCount: 15,
    currentPlayingText: null,
    currentPlayingTransType: null,
    currentPlayingSentenceKeys: [],
    readPlaybackPosition: () => null,
    interrupt: vi.fn<() => void>(),
    jumpToLatest: vi.fn<() => void>(),
  })
  const panel = createPanel({
    viewerReadonly: true,
    viewerPlaybackActive: true,
    viewerTtsPlaybackController: controller,
  })
  return { controller, ...scope.run(() => usePanelPlayback(panel, () => false))! }
}

it('gives one panel of a conversation a loudspeaker for each language', () => {
  const task = useTransRecordStore()
  task.setChannelMode('dual')
  task.setTransLang(0, 'en-zh')
  const panel = createPanel()
  // In dual mode the panel lists its own player alone, and the badge stays empty.
  expect(listSpeechEntries(panel)).toMatchObject([{ player: 0, badge: '' }])

  useUserConfigStore().setSingleChannelIndex(0)
  task.setChannelMode('single')
  task.getTtsSound(0).setTtsOptions({ enabled: false })
  task.getTtsSound(1).setTtsOptions({ enabled: true })
  // One panel now serves both languages, so both players are listed, each with a badge for its
  // language and its own switch.
  expect(listSpeechEntries(panel)).toMatchObject([
    { player: 1, badge: expect.stringMatching(/en/i), isOn: true },
    { player: 0, badge: expect.stringMatching(/zh/i), isOn: false },
  ])
})

it('hides the interrupt button after a press until there is something new to interrupt', () => {
  const { controller, canInterrupt, interrupt } = watchAsViewer()
  interrupt()
  expect(controller.interrupt).toHaveBeenCalledOnce()
  expect(canInterrupt.value).toBe(false)
  // Both changes happen in the same tick. A watcher that waits for the next tick would see no
  // change at all, so the button has to come back at once.
  controller.isPlaybackInterruptible = false
  controller.isPlaybackInterruptible = true
  expect(canInterrupt.value).toBe(true)
})

it('offers the jump to the latest while playback is behind, and not beyond the panel', async () => {
  const { toasts } = usePersistentToast()
  const { controller } = watchAsViewer()
  // The steps go from behind to caught up, back again, and from 15 to 17 while still behind, where
  // the toast has to be replaced and not joined by a second one.
  for (const [isBehind, count] of [
    [true, 15],
    [false, 3],
    [true, 15],
    [true, 17],
  ] as const) {
    Object.assign(controller, { ttsBehindLatest: isBehind, ttsBacklogCount: count })
    await nextTick()
    expect(toasts.map(({ message }) => message)).toEqual(
      isBehind ? [`Playback is ${count} sentences behind`] : [],
    )
  }
  toasts[0]!.action!.onClick()
  expect(controller.jumpToLatest).toHaveBeenCalledOnce()
  // The toasts are held outside the panel, so this one must be withdrawn when the scope ends.
  scope.stop()
  expect(toasts).toEqual([])
})

it('shows a viewer one pane, although their own first panel is split', () => {
  // The settings of this device say split, and a panel for viewing must come out as mixed all the
  // same.
  useUserConfigStore().setSingleChannelIndex(-1)
  useUserConfigStore().updatePanelTextDisplayMode(0, 'split')
  const modes = [createPanel(), createPanel({ viewerReadonly: true })].map((panel) => panel.displayMode.value)
  expect(modes).toEqual(['split', 'mixed'])
})
