/** In automated desktop runs a recorded file takes the microphone's place. */
import type { HarnessAudioFile, HarnessConfig } from '@shared/desktop/stage'
import { desktopApi, isDesktop, isHarnessMode } from '@/core/platform'
import { isLiveStream } from '../streams'

/**
 * The context runs at this rate, and decodeAudioData resamples to its context's rate, so the
 * buffer has it whatever the file's own rate is.
 */
const FIXTURE_SAMPLE_RATE = 48_000
const DISABLED: HarnessConfig = { enabled: false, audioFileConfigured: false, audioFileName: null }

export interface DesktopHarnessAudioFixture {
  file: HarnessAudioFile
  buffer: AudioBuffer | null
  context: AudioContext
  destination: MediaStreamAudioDestinationNode
  player: AudioBufferSourceNode | null
}

/**
 * Shared by the whole page: the one request for the configuration, the decoding under way, and the
 * finished fixture. Setting loading to null while a decoding runs marks its result as no longer
 * wanted.
 */
let config: Promise<HarnessConfig> | null = null
let loading: Promise<DesktopHarnessAudioFixture> | null = null
let fixture: DesktopHarnessAudioFixture | null = null

export async function readDesktopHarnessConfig(): Promise<HarnessConfig> {
  const api = desktopApi()
  // The disabled answer is not stored, so a later call looks at the shell again; only a request
  // really sent is remembered.
  if (!isDesktop() || !isHarnessMode() || !api?.getDesktopHarnessConfig) return DISABLED
  config ??= api.getDesktopHarnessConfig()
  return await config
}

export async function isDesktopHarnessAudioConfigured(): Promise<boolean> {
  const { enabled, audioFileConfigured } = await readDesktopHarnessConfig()
  return enabled && audioFileConfigured
}

/** Decodes the configured file once; callers at the same time share the work. */
export async function loadDesktopHarnessAudioFixture(): Promise<DesktopHarnessAudioFixture> {
  if (fixture) return fixture
  // No await lies between the look at fixture and this assignment, so callers arriving together
  // get the same promise.
  const current = (loading ??= buildFixture())
  try {
    const built = await current
    // The first waiter stores the fixture and clears loading. A second waiter then finds loading
    // changed but fixture equal to its result, and leaves it alone. If the fixture was disposed of
    // meanwhile, neither matches, and the late result is released instead of stored.
    if (loading === current) fixture = built
    else if (fixture !== built) await releaseFixture(built)
    return built
  } finally {
    // Clears only its own load; a newer one started after a disposal stays in place.
    if (loading === current) loading = null
  }
}

async function buildFixture(): Promise<DesktopHarnessAudioFixture> {
  const file = await desktopApi()?.getDesktopHarnessAudioFile?.()
  if (!file) throw new Error('Desktop harness audio file is not configured')
  const context = new AudioContext({ sampleRate: FIXTURE_SAMPLE_RATE })
  try {
    const destination = context.createMediaStreamDestination()
    // Decoding takes the bytes away, and the file's record is kept.
    const buffer = await context.decodeAudioData(file.data.slice().buffer)
    return { file, buffer, context, destination, player: null }
  } catch (error) {
    // The context has not been handed to anyone yet, so this is the last chance to close it when
    // the decoding fails.
    await closeContext(context)
    throw error
  }
}

export async function getDesktopHarnessAudioStream(): Promise<MediaStream> {
  // Who lets go of a microphone stops it, and a stopped stream never plays again.
  if (fixture && !isLiveStream(fixture.destination.stream)) disposeDesktopHarnessAudioFixture()
  return (await loadDesktopHarnessAudioFixture()).destination.stream
}

export function isDesktopHarnessAudioStream(stream: MediaStream | null | undefined): boolean {
  // The null check matters: without a fixture the right side is undefined, and a missing stream
  // would otherwise equal it.
  return stream != null && stream === fixture?.destination.stream
}

/** Plays the file once, from its start, into the fixture's stream. */
export async function playDesktopHarnessAudioFixture(): Promise<void> {
  const loaded = await loadDesktopHarnessAudioFixture()
  if (!loaded.buffer) throw new Error('Desktop harness audio buffer is not ready')
  stopDesktopHarnessAudioPlayback()
  // Browsers may create a context suspended until the user acts, and a suspended context would
  // play nothing.
  if (loaded.context.state !== 'running') await loaded.context.resume()

  // A buffer source can be started only once, so every playback needs a new one; the decoded
  // buffer is reused.
  const player = loaded.context.createBufferSource()
  player.buffer = loaded.buffer
  player.connect(loaded.destination)
  // The event also comes after stop(), when a newer player may have taken the field; the
  // comparison keeps the old one from erasing it.
  player.onended = () => {
    player.disconnect()
    if (loaded.player === player) loaded.player = null
  }
  loaded.player = player
  player.start()
  console.info('[DesktopHarness] playing', loaded.file.fileName)
}

export function stopDesktopHarnessAudioPlayback(): void {
  if (!fixture?.player) return
  const { player } = fixture
  // Cleared before the stop, so that a stop that throws leaves no dead player behind.
  fixture.player = null
  try {
    player.stop()
  } catch (error) {
    console.warn('[DesktopHarness] playback did not stop:', error)
  }
}

/**
 * Returns at once with the shared state already empty, so a load may start straight away while the
 * old context closes in the background.
 */
export function disposeDesktopHarnessAudioFixture(): void {
  stopDesktopHarnessAudioPlayback()
  const current = fixture
  fixture = null
  loading = null
  if (current) void releaseFixture(current)
}

async function releaseFixture({ destination, context }: DesktopHarnessAudioFixture): Promise<void> {
  for (const track of destination.stream.getTracks()) track.stop()
  await closeContext(context)
}

async function closeContext(context: AudioContext): Promise<void> {
  // Closing a closed context is rejected, so a second release ends here quietly.
  if (context.state === 'closed') return
  try {
    await context.close()
  } catch (error) {
    console.warn('[DesktopHarness] audio graph did not close:', error)
  }
}
