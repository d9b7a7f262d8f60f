/*
 * Connects ports to a store that already exists, partly while its task is running, and checks that
 * the store takes up the new answers. The fixture supplies the store and a fake service: `says`
 * plays a message from the service, `received` holds what the store sent, and `run` lets fake time
 * pass. Port answers go in through `connect`, which takes them out again when the test ends. The
 * speech tests share `connectSpeech`, whose spies stand in for the players, the voice clone and
 * the config sync.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { computed, ref, watch } from 'vue'
import { createTaskFixture, type TaskFixture } from './testing/taskFixture'
import { connectPort } from '@/core/port'
import { aiSettingsPort, keywordAssistantPort, localRecordingsPort, speechPort } from './ports'
import { useUserConfigStore } from '@/core/deviceSettings'
import { createIdleVoiceClone, createSilentTtsConfigSync } from './speech/silentSpeech'
import { createWaitingPlayer } from './speech/waitingPlayer'

let fixture: TaskFixture

/**
 * The ports are imported objects that outlive a test, so the undo is registered at once and also
 * runs when an expectation fails. A test that calls the returned undo itself has it called a
 * second time at its end.
 */
function connect<T extends object>(port: T, answers: Partial<T>): () => void {
  const undo = connectPort(port, answers)
  onTestFinished(undo)
  return undo
}

beforeEach(async () => {
  // The clock is replaced before the fixture is built, so that timers begun during its setup are
  // fake as well.
  vi.useFakeTimers()
  fixture = await createTaskFixture()
})
afterEach(async () => {
  await fixture.dispose()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('starts with AI settings that were connected after the store was made', async () => {
  // Null at this point shows that the keyword found in the start message can only have come from
  // the port connected below.
  expect(fixture.store.aiContextDataForServer).toBeNull()
  connect(aiSettingsPort, { aiAssistantEnabled: () => true, aiKeywords: () => 'Kestrel' })
  await fixture.start()
  expect(fixture.store.isAiReallyActivated).toBe(true)
  expect(JSON.stringify(fixture.service.last.received.find(({ action }) => action === 'start'))).toContain(
    'Kestrel',
  )
})

it('passes keywords to an assistant that arrives while the task runs', async () => {
  await fixture.start()
  const receiveAdded = vi.fn()
  connect(keywordAssistantPort, { receiveAdded })
  fixture.service.last.says('keyword_added', { hotWord: 'Kestrel' })
  await fixture.run(10)
  expect(receiveAdded).toHaveBeenCalledExactlyOnceWith({ hotWord: 'Kestrel' })
})

it('waits for the player of recordings that were connected late', async () => {
  const waitForRecordingHandoff = vi.fn(async () => {})
  connect(localRecordingsPort, { waitForRecordingHandoff })
  await fixture.start()
  expect(waitForRecordingHandoff).toHaveBeenCalled()
})

it('records the rest of a task that is already running', async () => {
  await fixture.start()
  const syncCapture = vi.fn()
  const bridge = {
    newCaptureOperation: () => 'late',
    finish: async () => {},
    onFlushRequested: () => () => {},
  }
  connect(localRecordingsPort, { syncCapture, bridge: () => bridge })
  await fixture.run(10)
  // The id `late` is made by the bridge that was connected after the start, so the running task
  // must have begun a capture operation of its own for the newcomer.
  expect(syncCapture.mock.lastCall?.[0]).toMatchObject({
    taskId: 1001,
    status: 'running',
    metadata: { operationId: 'late' },
  })
})

/**
 * All players made here share one set of spies and one `isSpeaking`, so call counts are sums over
 * the players.
 */
function connectSpeech() {
  const isSpeaking = ref(false)
  const player = {
    isBroadcasting: isSpeaking,
    pauseTtsAudio: vi.fn(),
    resetPlaybackGate: vi.fn(),
    addSentenceToQueue: vi.fn(),
    dispose: vi.fn(async () => {}),
  }
  const clone = {
    isVoiceCloneEnablePending: computed(() => true),
    handleVoiceCloneResult: vi.fn(),
    resetVoiceCloneRuntimeState: vi.fn(),
    refreshVoiceCloneStatus: vi.fn(async () => null),
  }
  const syncAllTtsConfigToServer = vi.fn()
  const onSpeaking = vi.fn()
  const undo = connect(speechPort, {
    createTtsSound(langPair, _isOn, panel, isServerSpeaking) {
      const config = () => useUserConfigStore().config
      // The spies are spread last and win. What they don't name, such as `ttsOptions`, stays that
      // of the waiting player.
      return { ...createWaitingPlayer({ langPair, panel, config, isServerSpeaking }).player, ...player }
    },
    createTtsConfigSync(context) {
      // The watcher is created inside the factory, so it belongs to whatever effect scope the
      // caller runs the factory in. The sync flush makes it report a change at once, without
      // waiting for a tick.
      watch(isSpeaking, onSpeaking, { flush: 'sync' })
      return { ...createSilentTtsConfigSync(context), syncAllTtsConfigToServer }
    },
    createVoiceCloneController: () => ({ ...createIdleVoiceClone(), ...clone }),
  })
  return { isSpeaking, player, clone, syncAllTtsConfigToServer, onSpeaking, undo }
}

it('moves getters, actions and messages of a running task to speech that arrives late', async () => {
  const { store } = fixture
  // Both actions are taken out of the store before speech arrives, so they pass only if they look
  // up the current speech at each call.
  const { syncAllTtsConfigToServer, interruptAllTts } = store
  const busy = computed(() => [store.isAnyTtsBroadcasting, store.isVoiceCloneEnablePending])
  // This read makes the computed cache its value. The later `[true, true]` shows that connecting a
  // port invalidates it.
  expect(busy.value).toEqual([false, false])
  await fixture.start()

  const speech = connectSpeech()
  speech.isSpeaking.value = true
  expect(busy.value).toEqual([true, true])
  syncAllTtsConfigToServer(true)
  expect(speech.syncAllTtsConfigToServer).toHaveBeenLastCalledWith(true)
  interruptAllTts()
  expect(speech.player.pauseTtsAudio).toHaveBeenCalledTimes(2)
  fixture.service.last.says('voiceCloneResult', { success: true })
  await fixture.run(10)
  expect(speech.clone.handleVoiceCloneResult).toHaveBeenCalledOnce()
})

it('keeps late players on the languages of their panels, and the cloned voice with its user', async () => {
  const { store } = fixture
  const { clone } = connectSpeech()
  expect(clone.refreshVoiceCloneStatus).toHaveBeenCalledOnce()
  store.channelInfoList[0]!.langPair = 'ko-de'
  expect(store.getTtsSound(0).ttsOptions.langPair).toBe('ko-de')

  // Earlier resets are wiped, so that only one caused by the change of user counts.
  clone.resetVoiceCloneRuntimeState.mockClear()
  fixture.signInAs(8)
  expect(clone.resetVoiceCloneRuntimeState).toHaveBeenCalled()
  expect(clone.refreshVoiceCloneStatus).toHaveBeenCalledTimes(2)
})

it('fetches the players when speech is switched on, and hands them what was set and said meanwhile', async () => {
  const loadPlayers = vi.fn()
  connect(speechPort, { loadPlayers })
  // This reference is taken before there is a real player and used to the end, so it has to pass
  // calls on to the player that comes later.
  const kept = fixture.store.getTtsSound(0)
  const say = (text: string) => kept.addSentenceToQueue(text, kept.ttsOptions.langPair, text)
  say('while off')
  // Without persisting, the delay of 0 holds for this player alone; the saved configuration still
  // shows 1 further down.
  kept.setTtsOptions({ playbackDelay: 0 }, { persist: false })
  fixture.store.setServerTtsOwnerActive(true)
  await fixture.run(10)
  expect(loadPlayers).not.toHaveBeenCalled()

  kept.toggleTtsEnabled()
  say('cleared')
  kept.clearTtsQueue()
  say('first')
  say('second')
  await fixture.run(10)
  expect(loadPlayers).toHaveBeenCalled()
  expect(useUserConfigStore().config.panels[0].tts).toMatchObject({ enabled: true, playbackDelay: 1 })

  const { player, syncAllTtsConfigToServer } = connectSpeech()
  say('third')
  // `while off` was said before speech was enabled and `cleared` was removed from the queue, so
  // neither arrives. The two waiting sentences are handed over on connection, ahead of `third`.
  expect(player.addSentenceToQueue.mock.calls.map(([text]) => text)).toEqual(['first', 'second', 'third'])
  expect(kept.ttsOptions).toMatchObject({ enabled: true, playbackDelay: 0 })
  expect(syncAllTtsConfigToServer).toHaveBeenCalledWith(false)
})

it('closes players and their watchers when they are replaced, and only then', () => {
  const speech = connectSpeech()
  // A second connection to the same port that brings no new factories must leave the existing
  // players alone.
  connect(speechPort, { isSpeechShareTargetPlayable: () => true })
  expect(speech.player.dispose).not.toHaveBeenCalled()
  speech.undo()
  expect(speech.player.dispose).toHaveBeenCalledTimes(2)
  // A living sync watcher would fire on this very assignment, so silence proves that it was
  // stopped.
  speech.isSpeaking.value = true
  expect(speech.onSpeaking).not.toHaveBeenCalled()
})
