/** A ZIP archive whose entries are stored as they are. */

export interface ZipEntry {
  path: string
  content: Uint8Array
}

/**
 * `bytes` is the fixed part of each record; in both kinds of header the name follows directly
 * after it, and in a local entry the content comes next.
 */
const LOCAL_HEADER = { signature: 0x04_03_4b_50, bytes: 30 }
const CENTRAL_HEADER = { signature: 0x02_01_4b_50, bytes: 46 }
const DIRECTORY_END = { signature: 0x06_05_4b_50, bytes: 22 }
const VERSION = 20

/**
 * Holds, for each byte value, the result of eight shift-and-xor steps, so that the checksum needs
 * one lookup per byte.
 */
const CRC_TABLE = Int32Array.from({ length: 256 }, (_, byte) => {
  let rest = byte
  for (let bit = 0; bit < 8; bit += 1) rest = rest & 1 ? 0xed_b8_83_20 ^ (rest >>> 1) : rest >>> 1
  return rest
})

export function computeCrc32(bytes: Uint8Array): number {
  // Starts with all 32 bits set and inverts them at the end, so empty input gives 0; `>>> 0` turns
  // the signed result into an unsigned number.
  let crc = -1
  for (let at = 0; at < bytes.length; at += 1) crc = CRC_TABLE[(crc ^ bytes[at]!) & 0xff]! ^ (crc >>> 8)
  return ~crc >>> 0
}

/** Flags, method, time and date all stay 0. */
export function createStoredZip(entries: readonly ZipEntry[]): Uint8Array<ArrayBuffer> {
  // Runs as the offset of the next local entry and ends as the start of the directory. One entry
  // named `a` with 3 bytes takes 30 + 1 + 3 = 34, its directory record 47 and the end record 22,
  // so the archive has 103 bytes.
  let directoryAt = 0
  const files = entries.map(({ path, content }) => {
    const name = new TextEncoder().encode(path)
    const file = { name, content, crc: computeCrc32(content), offset: directoryAt }
    directoryAt += LOCAL_HEADER.bytes + name.length + content.length
    return file
  })
  const directoryBytes = files.reduce((sum, { name }) => sum + CENTRAL_HEADER.bytes + name.length, 0)
  const archive = new Uint8Array(directoryAt + directoryBytes + DIRECTORY_END.bytes)
  const view = new DataView(archive.buffer)
  const put16 = (at: number, value: number): void => view.setUint16(at, value, true)
  const put32 = (at: number, value: number): void => view.setUint32(at, value, true)

  /** Both headers hold these fields in the same order. */
  function describe(at: number, { name, content, crc }: (typeof files)[number]): void {
    // `at` is 4 bytes into a local header but 6 into a central one, which has a second version
    // field first.
    put16(at, VERSION)
    put32(at + 10, crc)
    put32(at + 14, content.length)
    put32(at + 18, content.length)
    put16(at + 22, name.length)
  }

  let at = directoryAt
  for (const file of files) {
    const { name, content, offset } = file
    put32(offset, LOCAL_HEADER.signature)
    describe(offset + 4, file)
    archive.set(name, offset + LOCAL_HEADER.bytes)
    archive.set(content, offset + LOCAL_HEADER.bytes + name.length)

    put32(at, CENTRAL_HEADER.signature)
    put16(at + 4, VERSION)
    describe(at + 6, file)
    put32(at + 42, offset)
    archive.set(name, at + CENTRAL_HEADER.bytes)
    at += CENTRAL_HEADER.bytes + name.length
  }

  put32(at, DIRECTORY_END.signature)
  put16(at + 8, files.length)
  put16(at + 10, files.length)
  put32(at + 12, directoryBytes)
  put32(at + 16, directoryAt)
  return archive
}
