/** Encoded sound, turned into something that can be played or measured. */

export const base64ToBlob = (base64: string, type: string): Blob =>
  new Blob([Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))], { type })

export async function decodeAudioBlob(blob: Blob): Promise<AudioBuffer> {
  if (typeof AudioContext === 'undefined') throw new Error('AudioContext unsupported')
  // Read before the context exists, so that a failed read leaves nothing to close.
  const bytes = await blob.arrayBuffer()
  const context = new AudioContext()
  try {
    return await context.decodeAudioData(bytes)
  } catch (error) {
    // A rejection with null would tell the caller nothing, so it gets an error instead.
    throw error ?? new Error('decodeAudioData failed')
  } finally {
    // Not awaited: closing must neither delay nor replace the result.
    context.close().catch((error: unknown) => console.debug('[VoiceCloneFlow] decoder not closed:', error))
  }
}
