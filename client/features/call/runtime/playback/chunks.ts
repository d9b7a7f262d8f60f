/** Streamed speech: piece after piece on the audio clock, or clip by clip where the context can't play. */
import type { CallSpeechChunk } from '@shared/service/callSocket'
import type { CallDiagnostics } from '../diagnostics'
import { type Bytes, createResampler, createSampleReader, decodeBase64, toWav } from './audioBytes'
import type { PlaybackGraph } from './graph'

export const CHUNK_LEAD_SECONDS = 0.03

export interface ChunkNeeds {
  /** Null while speech can't go through the context. */
  runningGraph(): Pick<PlaybackGraph, 'volume'> | null
  playClip(file: Bytes): void
  /** A piece has begun or ended. */
  onActivity(): void
  diagnostics: Pick<CallDiagnostics, 'mark' | 'scheduled' | 'ended' | 'observeBuffer'>
}

/** Kept whole until it has sounded, in case it must be played as a file after all. */
interface StreamedClip {
  seq: number
  sampleRate: number
  parts: Bytes[]
  final: boolean
  /** Pieces that are scheduled or sounding. */
  live: number
  read: ReturnType<typeof createSampleReader>
  resample?: ReturnType<typeof createResampler>
}

export function createChunkPlayer({ runningGraph, playClip, onActivity, diagnostics }: ChunkNeeds) {
  const clips = new Set<StreamedClip>()
  /** In the order of hearing. */
  const sources = new Map<AudioBufferSourceNode, { clip: StreamedClip; endFrame: number }>()
  /** In whole frames: a piece that starts between two of them is smeared. */
  let nextFrame = 0
  let isDegraded = false

  const findOpen = (seq: number) => [...clips].find((clip) => clip.seq === seq && !clip.final)

  function forgetIfDone(clip: StreamedClip): void {
    if (clip.final && clip.live === 0) clips.delete(clip)
  }

  function schedule(output: GainNode, clip: StreamedClip, piece: Bytes): void {
    const { context } = output
    clip.resample ??= createResampler(clip.sampleRate, context.sampleRate)
    const samples = clip.resample(clip.read(piece))
    if (samples.length === 0) return
    const buffer = context.createBuffer(1, samples.length, context.sampleRate)
    buffer.copyToChannel(samples, 0)
    const source = context.createBufferSource()
    source.buffer = buffer
    source.connect(output)
    source.addEventListener('ended', () => {
      if (!sources.delete(source)) return
      clip.live -= 1
      forgetIfDone(clip)
      diagnostics.ended()
      onActivity()
    })
    const earliest = Math.round((context.currentTime + CHUNK_LEAD_SECONDS) * context.sampleRate)
    const startFrame = Math.max(earliest, nextFrame)
    source.start(startFrame / context.sampleRate)
    nextFrame = startFrame + samples.length
    sources.set(source, { clip, endFrame: nextFrame })
    clip.live += 1
    diagnostics.observeBuffer(buffer)
    diagnostics.scheduled()
    onActivity()
  }

  function silence(): void {
    for (const source of sources.keys()) source.stop()
    sources.clear()
    nextFrame = 0
    onActivity()
  }

  /** The clip that sounds is finished. */
  function skipWaiting(): void {
    const [sounding] = sources.values()
    for (const clip of clips) if (clip !== sounding?.clip) clips.delete(clip)
    for (const [source, { clip, endFrame }] of sources) {
      if (clip === sounding?.clip) {
        nextFrame = endFrame
        continue
      }
      sources.delete(source)
      source.stop()
    }
  }

  function playFinalClips(): void {
    for (const clip of [...clips].filter(({ final }) => final).toSorted((a, b) => a.seq - b.seq)) {
      clips.delete(clip)
      if (clip.parts.some((part) => part.length > 0)) playClip(toWav(clip.parts, clip.sampleRate))
    }
  }

  /** Lasts until there is a new context. */
  function degrade(): void {
    if (isDegraded) return
    isDegraded = true
    diagnostics.mark('fallback')
    silence()
    playFinalClips()
  }

  function stop(): void {
    clips.clear()
    silence()
  }

  return {
    add({ audio = '', sampleRate, seq, final }: CallSpeechChunk): void {
      const clip = findOpen(seq) ?? { seq, sampleRate, parts: [], final, live: 0, read: createSampleReader() }
      const piece = decodeBase64(audio)
      clips.add(clip)
      clip.parts.push(piece)
      clip.final = final
      if (isDegraded) return playFinalClips()
      const graph = runningGraph()
      if (!graph) return degrade()
      schedule(graph.volume, clip, piece)
      forgetIfDone(clip)
    },
    /** Forgets what has come of a clip whose rest is lost. */
    drop(seq: number): void {
      const clip = findOpen(seq)
      if (clip) clips.delete(clip)
    },
    dropUnfinished(): void {
      for (const clip of clips) if (!clip.final) clips.delete(clip)
    },
    skipWaiting,
    degrade,
    stop,
    /** For a new context. */
    renew(): void {
      stop()
      isDegraded = false
    },
    isSounding: (): boolean => sources.size > 0,
    isDegraded: (): boolean => isDegraded,
  }
}
