/** Audio as the service sends it, made playable. Whoever holds a clip releases it. */
import type { TtsReadyItem } from '@/realtime/task'

export type Clip = Omit<TtsReadyItem, 'seq'>

/** Throws for anything that isn't base64 or holds no bytes. */
export function decodeAudioBytes(audioDataBase64: string): ArrayBuffer {
  const binary = atob(audioDataBase64)
  if (!binary) throw new Error('The audio is empty')
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < bytes.length; index += 1) bytes[index] = binary.charCodeAt(index)
  return bytes.buffer
}

export function createClip(received: Omit<Clip, 'audioUrl'>): Clip {
  const file = new Blob([decodeAudioBytes(received.audioDataBase64)], { type: 'audio/mpeg' })
  return { ...received, audioUrl: URL.createObjectURL(file) }
}

export const releaseClip = (clip: Clip): void => URL.revokeObjectURL(clip.audioUrl)
