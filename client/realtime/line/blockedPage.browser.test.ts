/*
 * Plays a steadily rising ramp through a capture worklet whose port has been handed to a worker
 * transport, then holds up the page's own thread for three seconds. Afterwards the transport
 * delivers a "heard" message that lists frames by time and first sample. That list is checked
 * against the span of the block, the slope of the ramp and the local recording copy.
 */
import { afterEach, expect, it } from 'vitest'
import { sleep } from '@shared/util/time'
import { PROCESSOR_NAME, REALTIME_PCM_FRAME_SAMPLES, ensureRealtimePcmCaptureWorklet } from '@/audio/pcm'
import type { HeardFrame } from './testing/fakeServiceWorker'
import { CoreTransWorkerTransport } from './page/workerTransport'

const SAMPLE_RATE = 16000
const FRAME_MS = 128
const BLOCKED_MS = 3000
const SPEECH_SECONDS = 10
/** Every frame of the ramp begins this much higher than the one before. */
const RISE_PER_FRAME = (2 * 32767 * REALTIME_PCM_FRAME_SAMPLES) / (SPEECH_SECONDS * SAMPLE_RATE)

const context = new AudioContext({ sampleRate: SAMPLE_RATE })
afterEach(() => context.close())

/**
 * Spins without awaiting, so no timer, promise or message handler of the page can run until it
 * returns.
 */
function blockPage(ms: number): void {
  const end = performance.now() + ms
  while (performance.now() < end) Math.sqrt(end)
}

/** A sound that never repeats, so that a lost or doubled frame shows. */
function playRamp(into: AudioNode): void {
  const buffer = context.createBuffer(1, SPEECH_SECONDS * SAMPLE_RATE, SAMPLE_RATE)
  const samples = buffer.getChannelData(0)
  for (let i = 0; i < samples.length; i += 1) samples[i] = (2 * i) / samples.length - 1
  const source = new AudioBufferSourceNode(context, { buffer })
  source.connect(into)
  source.start()
}

it('keeps sound flowing to the service while the page is blocked', async () => {
  const transport = new CoreTransWorkerTransport(
    () => new Worker(new URL('./testing/fakeServiceWorker.ts', import.meta.url), { type: 'module' }),
  )
  // Subscribed before connecting, so the answer can't slip by; events of other types become null
  // and are passed over.
  const answer = new Promise<HeardFrame[]>((resolve) => {
    transport.subscribe((event) => {
      const message = event.type === 'message' ? JSON.parse(event.data) : null
      if (message?.action === 'heard') resolve(message.data)
    })
  })
  const recorded: number[] = []
  transport.setEnabled(true)
  await transport.connect('ws://localhost/fake')
  transport.startRecordingCopy(
    (samples) => recorded.push(samples[0]!),
    (error) => expect.fail(error.message),
  )
  transport.sendText(JSON.stringify({ action: 'start' }))

  await ensureRealtimePcmCaptureWorklet(context)
  const capture = new AudioWorkletNode(context, PROCESSOR_NAME)
  capture.connect(context.destination)
  transport.attachAudioWorkletPort(capture.port)
  await context.resume()
  playRamp(capture)

  await sleep(1000)
  // Wall clock, because these bounds are compared with `at`, and performance.now() counts from
  // another origin inside a worker.
  const blockedFrom = Date.now()
  blockPage(BLOCKED_MS)
  const blockedUntil = Date.now()
  await sleep(500)
  transport.sendText(JSON.stringify({ action: 'pause' }))
  // Silence captured before the ramp starts with 0. The ramp itself crosses zero only five seconds
  // in, and about 4.5 seconds have played by the pause.
  const heard = (await answer).filter(({ firstSample }) => firstSample !== 0)

  const whileBlocked = heard.filter(({ at }) => at > blockedFrom && at < blockedUntil)
  // 3000 / 128 is 23.4 frames, and nine tenths of that is 21.1, so at least 22 must arrive.
  expect(whileBlocked.length).toBeGreaterThan((BLOCKED_MS / FRAME_MS) * 0.9)
  const pauses = whileBlocked.slice(1).map(({ at }, index) => at - whileBlocked[index]!.at)
  expect(Math.max(...pauses)).toBeLessThan(4 * FRAME_MS)

  const steps = heard.slice(1).map(({ firstSample }, index) => firstSample - heard[index]!.firstSample)
  // A lost frame would double a step and a repeated one would make it 0. The first step is left
  // out.
  expect(steps.slice(1).every((step) => Math.abs(step - RISE_PER_FRAME) < 3)).toBe(true)
  // The recording may hold more frames than were heard, so only as many are compared.
  expect(recorded.filter((sample) => sample !== 0).slice(0, heard.length)).toEqual(
    heard.map(({ firstSample }) => firstSample),
  )
}, 20000)
