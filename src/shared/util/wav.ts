/** A WAV file of one channel of 16-bit samples, as everything here writes it. */

export const WAV_HEADER_BYTES = 44

export function buildWavHeader(dataBytes: number, sampleRate: number): Uint8Array<ArrayBuffer> {
  const header = new Uint8Array(WAV_HEADER_BYTES)
  const view = new DataView(header.buffer)
  const write = (at: number, word: string): void => header.set(new TextEncoder().encode(word), at)
  write(0, 'RIFF')
  view.setUint32(4, WAV_HEADER_BYTES - 8 + dataBytes, true)
  write(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true) // integer PCM
  view.setUint16(22, 1, true) // channels
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * 2, true)
  view.setUint16(32, 2, true) // bytes of a sample
  view.setUint16(34, 16, true) // bits of a sample
  write(36, 'data')
  view.setUint32(40, dataBytes, true)
  return header
}
