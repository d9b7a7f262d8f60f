/** The three sounds of a call. They have a context of their own, since the last one outlives the call's. */
import { createLatest } from '@shared/util/latest'
import { isApp } from '@/core/platform'
import { logFailure } from '../../api/failures'
import { closeContext, wakeContext } from '../audioContext'
import { canChooseOutput, route, wasRouted } from '../playback/routing'
import connectedUrl from './connected.mp3?no-inline'
import endedUrl from './ended.mp3?no-inline'
import waitingUrl from './waiting.mp3?no-inline'

const GAIN = 0.3
const RING_PAUSE_SECONDS = 2
/** Longer than the sounds that play once. */
const LAST_SOUND_MS = 1500

type SoundName = 'connected' | 'ended' | 'waiting'
type Sounds = Record<SoundName, AudioBuffer>

export interface CallSoundNeeds {
  /** Empty for the default one, null while nothing may be played. */
  output(): string | null
  playbackContext(): AudioContext | undefined
  switching(): Promise<void> | null
}

async function loadSound(context: AudioContext, url: string): Promise<AudioBuffer> {
  // The phone shells serve media files by ranges only.
  const response = await fetch(url, isApp() ? { headers: { Range: 'bytes=0-' } } : undefined)
  if (!response.ok) throw new Error('Call sound unavailable')
  return context.decodeAudioData(await response.arrayBuffer())
}

async function loadSounds(context: AudioContext): Promise<Sounds> {
  const [connected, ended, ring] = await Promise.all([
    loadSound(context, connectedUrl),
    loadSound(context, endedUrl),
    loadSound(context, waitingUrl),
  ])
  const waiting = context.createBuffer(1, ring.length + RING_PAUSE_SECONDS * ring.sampleRate, ring.sampleRate)
  waiting.copyToChannel(ring.getChannelData(0), 0)
  return { connected, ended, waiting }
}

function startSound(context: AudioContext, buffer: AudioBuffer, loop: boolean): AudioBufferSourceNode {
  const source = context.createBufferSource()
  const gain = context.createGain()
  gain.gain.value = GAIN
  source.buffer = buffer
  source.loop = loop
  source.connect(gain).connect(context.destination)
  source.start()
  return source
}

export function createCallSounds({ output, playbackContext, switching }: CallSoundNeeds) {
  const plays = createLatest()
  let own: AudioContext | null = null
  let sounds: Promise<Sounds | null> | null = null
  let source: AudioBufferSourceNode | null = null
  let isWaiting = false
  let isConnected = false

  function unlock(): void {
    try {
      if (!own || own.state === 'closed') [own, sounds] = [new AudioContext(), null]
    } catch (error) {
      return logFailure('The call has no sounds', error)
    }
    wakeContext(own)
    const loading = (sounds ??= loadSounds(own).catch((error: unknown) => {
      logFailure('The sounds were not loaded', error)
      if (sounds === loading) sounds = null
      return null
    }))
  }

  function stop(): void {
    plays.cancel()
    source?.stop()
    source = null
  }

  /** Null where the sound could only be heard from another speaker than the chosen one. */
  async function findContext(name: SoundName, deviceId: string): Promise<AudioContext | null> {
    const shared = playbackContext()
    // A phone may suspend every context but the one that was opened with the microphone.
    if (name === 'waiting' && !deviceId && shared?.state === 'running') return shared
    const context = own
    if (name === 'waiting' && context?.state !== 'running') await context?.resume()
    if (context?.state !== 'running') return null
    if (!canChooseOutput(context)) return deviceId ? null : context
    if (deviceId || wasRouted(context)) await route(context, deviceId)
    return context
  }

  async function play(name: SoundName): Promise<void> {
    stop()
    const isCurrent = plays.hold()
    try {
      const buffer = (await sounds)?.[name]
      while (switching()) await switching()
      const deviceId = output()
      if (!buffer || deviceId === null || !isCurrent()) return
      const context = await findContext(name, deviceId)
      if (context && isCurrent() && output() === deviceId)
        source = startSound(context, buffer, name === 'waiting')
    } catch (error) {
      logFailure('A sound was not played', error)
    }
  }

  function waiting(isOn: boolean): void {
    if (isOn === isWaiting) return
    isWaiting = isOn
    if (isOn) void play('waiting')
    else stop()
  }

  function reset(): void {
    isWaiting = isConnected = false
    stop()
  }

  return {
    unlock,
    waiting,
    reset,
    connected(): void {
      if (isConnected) return
      isConnected = true
      isWaiting = false
      void play('connected')
    },
    /** A call that never connected ends in silence. */
    ended(): void {
      waiting(false)
      if (isConnected) void play('ended')
      isConnected = false
    },
    outputChanged: (): void => (isWaiting ? void play('waiting') : stop()),
    /** The screen of a call closes as it ends, and the sound of that is still heard. A ring falls silent. */
    dispose(): void {
      const context = own
      if (!isWaiting) source = null
      reset()
      own = sounds = null
      if (context) setTimeout(() => closeContext(context), LAST_SOUND_MS)
    },
  }
}
